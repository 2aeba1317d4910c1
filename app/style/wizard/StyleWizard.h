#pragma once

/// What the rows of the wizard begin with.
enum class WizardRows { Suggested, OfTemplate };

/// Lets the user say which bars of the main song become which variations. On OK the new style is the current one.
void ShowStyleWizard(WizardRows rows);
