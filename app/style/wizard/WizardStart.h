#pragma once

/// The way from the style editor to the wizard: offers to save style and song, which both make way, asks for a song or
/// a template, and shows the wizard.
void StartStyleWizard();
