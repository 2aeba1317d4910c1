#include "interface/Configuration.h"

#include <algorithm>
#include <utility>

#include "interface/Export.h"
#include "sequence/FileBuffer.h"
#include "zephnumbers.h"

namespace {

/// What the files of editions 1 to 3 begin with; those of any other edition have the first.
constexpr std::string_view headers[] = {"configuration", "Tavrolo configuration", "Mirandol configuration",
                                        "Lumirel configuration"};

/// Reads each item into its place.
struct Reader {
    CFileBuffer& file;
    bool ok = true;

    void operator()(int32_t& number) { number = file.Number(); }
    void operator()(std::string& text) { text = file.Text(); }
    void operator()(std::span<const uint8_t>& block) { block = file.Block(); }
    void operator()(LiveSettings& live) {
        std::optional<LiveSettings> read = LiveSettings::Read(file);
        ok = ok && read;
        if (read) live = std::move(*read);
    }
    void operator()(std::optional<GeneratorSettings>& generators) {
        generators.reset();
        if (file.Number() != 0) generators = GeneratorSettings::Read(file);
    }
    void operator()(Configuration::Sources& sources) {
        const int32_t count = file.Number();
        sources.all = count < 0;
        Fill(sources.names, std::max(count, 0));
    }
    template <class Item>
    void operator()(std::vector<Item>& list) {
        Fill(list, uint16_t(file.Number()));
    }

private:
    template <class Item>
    void Fill(std::vector<Item>& list, int32_t count) {
        while (list.size() < size_t(count) && file.Ok()) (*this)(list.emplace_back());
    }
};

/// Writes each item.
struct Writer {
    CFileWriter& file;

    void operator()(int32_t number) { file.Number(number); }
    void operator()(const std::string& text) { file.Text(text); }
    void operator()(std::span<const uint8_t> block) { file.Block(block); }
    void operator()(const LiveSettings& live) { live.Write(file); }
    void operator()(const std::optional<GeneratorSettings>& generators) {
        file.Number(generators.has_value());
        if (generators) generators->Write(file);
    }
    void operator()(const Configuration::Sources& sources) {
        if (sources.all)
            file.Number(-1);
        else
            (*this)(sources.names);
    }
    template <class Item>
    void operator()(const std::vector<Item>& list) {
        const size_t count = std::min<size_t>(list.size(), 65535);
        file.Number(int32_t(count));
        for (size_t i = 0; i < count; ++i) (*this)(list[i]);
    }
};

/// The order of the file behind its version, for reading and writing.
void Transfer(auto&& item, auto& configuration) {
    const int32_t version = configuration.version;
    if (version >= 4) item(configuration.isDefault);
    const auto device = [&](auto& one) {
        item(one.number);
        item(one.name);
    };
    device(configuration.output);
    for (auto& channel : configuration.channels) device(channel);
    for (auto* number : {&configuration.compatibility, &configuration.gmMsb, &configuration.gmLsb}) item(*number);
    device(configuration.master);
    item(configuration.masterOpen);
    item(configuration.sources);
    for (auto& value : configuration.liveControl) item(value);
    for (auto& value : configuration.advanced) item(value);
    const auto trigger = [&](auto& one) {
        item(one.code);
        item(one.context);
    };
    for (auto& binding : configuration.bindings) trigger(binding);
    for (auto& one : configuration.triggers) trigger(one);
    item(configuration.live);
    item(configuration.generators);
    for (auto* reference : {&configuration.styleFolder, &configuration.midiFolder, &configuration.styleFile}) {
        item(reference->path);
        if (version >= 2) item(reference->saveInfo);
    }
    item(configuration.window);
    if (version < 7) return;
    item(configuration.values);
    item(configuration.texts);
}

}  // namespace

std::vector<uint8_t> Configuration::Write() const {
    CFileWriter file;
    file.Text(headers[edition >= EditionCode::Tavrolo && edition <= EditionCode::Lumirel ? edition : 0]);
    file.Number(version);
    Transfer(Writer{file}, *this);
    return file.Take();
}

std::optional<Configuration> Configuration::Read(std::span<const uint8_t> data) {
    CFileBuffer file(data);
    Configuration configuration;
    const std::string_view header = file.Text();
    configuration.version = file.Number();
    const auto* known = std::ranges::find(headers, header);
    if (known == std::end(headers)) return {};
    configuration.edition = known == headers ? int32_t(EditionCode::Corvane) : int32_t(known - headers);
    if (configuration.version < 1 || configuration.version > newestVersion) return {};
    Reader reader{file};
    Transfer(reader, configuration);
    if (!file.Ok() || !reader.ok) return {};
    return configuration;
}

// Between the file and the engine

namespace {

int32_t NumberOf(const std::vector<std::string>& names, const std::string& name) {
    const auto found = std::ranges::find(names, name);
    return found == names.end() ? -1 : int32_t(found - names.begin());
}

Configuration::Device NumberedDevice(const std::vector<std::string>& names, int32_t number, int32_t first) {
    const size_t index = size_t(number - first);
    return {number, number >= first && index < names.size() ? names[index] : ""};
}

Configuration Collect(const CZephSeq& engine) {
    const Preferences& preferences = engine.preferences;
    const std::vector<std::string> destinations = engine.port.Destinations();
    Configuration configuration;
    configuration.edition = engine.Edition();
    configuration.output = NumberedDevice(destinations, preferences.devices.output, 0);
    const std::array<std::string, 16> names = engine.port.DestinationNames();
    for (int32_t channel = 0; channel < 16; ++channel)
        configuration.channels[size_t(channel)] = {engine.port.Destination(channel), names[size_t(channel)]};
    configuration.compatibility = preferences.style.compatibility;
    configuration.gmMsb = preferences.style.gmMsb;
    configuration.gmLsb = preferences.style.gmLsb;
    configuration.master = NumberedDevice(engine.port.Sources(), preferences.devices.master, 1);
    configuration.masterOpen = preferences.devices.masterOpen;
    configuration.sources = {engine.port.OpensEverySource(), engine.port.OpenSources()};
    configuration.liveControl = preferences.GetLiveControl();
    configuration.advanced = preferences.GetAdvanced();
    std::ranges::copy(preferences.live.bindings, configuration.bindings.begin());
    std::ranges::copy(preferences.live.triggers, configuration.triggers.begin());
    configuration.live = engine.live.Settings();
    if (engine.Edition() != 1) configuration.live.keys.reset();
    if (engine.Edition() == 2) configuration.generators = engine.mirandol.Settings();
    return configuration;
}

/// All but the lists and paths, which belong to the program.
void Apply(CZephSeq& engine, Configuration configuration) {
    engine.port.ReadPorts();
    const std::vector<std::string> destinations = engine.port.Destinations(), sources = engine.port.Sources();
    Preferences& preferences = engine.preferences;
    preferences.devices = {NumberOf(destinations, configuration.output.name),
                           NumberOf(sources, configuration.master.name) + 1, configuration.masterOpen};
    preferences.style.compatibility = configuration.compatibility;
    preferences.style.gmMsb = configuration.gmMsb;
    preferences.style.gmLsb = configuration.gmLsb;
    preferences.SetLiveControl(configuration.liveControl);
    preferences.SetAdvanced(configuration.advanced);
    std::ranges::copy(configuration.bindings, preferences.live.bindings.begin());
    std::ranges::copy(configuration.triggers, preferences.live.triggers.begin());

    std::array<std::string, 16> names;
    std::ranges::transform(configuration.channels, names.begin(), &Configuration::Device::name);
    engine.port.SetDestinations(names);
    if (configuration.sources.all)
        engine.port.OpenEverySource();
    else
        engine.port.SetOpenSources(configuration.sources.names);
    engine.input.EndKeys();  // of sources that were open before
    engine.port.SetClockSource(configuration.masterOpen ? preferences.devices.master - 1 : -1);

    if (engine.Edition() != 1) configuration.live.keys.reset();
    engine.live.Use(std::move(configuration.live));
    engine.live.PreferencesChanged();
    if (engine.Edition() == 2 && configuration.generators) engine.mirandol.Use(std::move(*configuration.generators));
}

/// Hands a path out, and where its save info stands in the bytes that were read.
void Give(const std::string& path, char* text, int32_t textSize, std::span<const uint8_t> saveInfo, const uint8_t* data,
          int32_t* infoOffset, int32_t* infoSize) {
    CopyText(path, text, textSize);
    if (!saveInfo.data()) return;  // a file so old that it has none
    Put(infoOffset, saveInfo.data() - data);
    Put(infoSize, saveInfo.size());
}

Configuration::Reference Refer(const char* path, const uint8_t* info, int32_t infoSize) {
    return {std::string(View(path)), {info, info ? size_t(std::max(infoSize, 0)) : 0}};
}

}  // namespace

int32_t ConfigLoad(const uint8_t* data, int32_t size, int32_t* windowId, char* styleFolder, int32_t styleFolderSize,
                   int32_t* styleFolderInfoOffset, int32_t* styleFolderInfoSize, char* midiFolder,
                   int32_t midiFolderSize, int32_t* midiFolderInfoOffset, int32_t* midiFolderInfoSize, char* styleFile,
                   int32_t styleFileSize, int32_t* styleFileInfoOffset, int32_t* styleFileInfoSize,
                   const char* userFolder, int32_t* defaultFlag) {
    return Export("ConfigLoad", [&](CZephSeq& engine) {
        if (!data || size < 0) return 0;
        std::optional<Configuration> read = Configuration::Read({data, size_t(size)});
        if (!read) return 0;
        auto &folder = read->styleFolder, &midi = read->midiFolder, &style = read->styleFile;
        const std::string user(View(userFolder));
        if (folder.path.empty() || folder.path == "-") folder.path = user + "Styles/";
        if (midi.path == "-") midi.path = user;
        if (!style.path.empty() && style.path.find('/') == std::string::npos) style.path = folder.path + style.path;
        Give(folder.path, styleFolder, styleFolderSize, folder.saveInfo, data, styleFolderInfoOffset,
             styleFolderInfoSize);
        Give(midi.path, midiFolder, midiFolderSize, midi.saveInfo, data, midiFolderInfoOffset, midiFolderInfoSize);
        Give(style.path, styleFile, styleFileSize, style.saveInfo, data, styleFileInfoOffset, styleFileInfoSize);
        Put(windowId, read->window);
        if (read->version >= 4) Put(defaultFlag, read->isDefault);
        engine.settingsValues = std::move(read->values);
        engine.settingsTexts = std::move(read->texts);
        Apply(engine, std::move(*read));
        return 1;
    });
}

int32_t ConfigGetEdition(const uint8_t* data, int32_t size) {
    return Export("ConfigGetEdition", [&](const CZephSeq&) {
        const auto read = data && size >= 0 ? Configuration::Read({data, size_t(size)}) : std::nullopt;
        return read ? read->edition : 0;
    });
}

int32_t ConfigLoadGetPresetStyle(int32_t* preset, char* text, int32_t textSize) {
    return Export("ConfigLoadGetPresetStyle", [&](const CZephSeq& engine) {
        if (!preset) return 0;
        if (*preset >= 0 && *preset < engine.live.PresetCount())
            return CopyText(engine.live.PresetPath(*preset), text, textSize);
        *preset = -1;
        return 0;
    });
}

void ConfigLoadSetPresetSaveInfo(int32_t preset, const uint8_t* data, int32_t size) {
    Export("ConfigLoadSetPresetSaveInfo", [&](CZephSeq& engine) {
        if (preset < 0 || preset >= engine.live.PresetCount()) return;
        std::vector<uint8_t> info;
        if (data && size > 0) info.assign(data, data + size);
        engine.live.SetPresetSaveInfo(preset, std::move(info));
    });
}

void ConfigSaveInit(void) {
    Export("ConfigSaveInit", [](CZephSeq& engine) {
        engine.settingsValues.clear();
        engine.settingsTexts.clear();
    });
}

int32_t ConfigSavePrepare(int32_t windowId, const char* styleFolder, const uint8_t* styleFolderInfo,
                          int32_t styleFolderInfoSize, const char* midiFolder, const uint8_t* midiFolderInfo,
                          int32_t midiFolderInfoSize, const char* styleFile, const uint8_t* styleFileInfo,
                          int32_t styleFileInfoSize, int32_t defaultFlag) {
    return Export("ConfigSavePrepare", [&](CZephSeq& engine) {
        if (defaultFlag == 1) Apply(engine, {});
        Configuration configuration = Collect(engine);
        configuration.isDefault = defaultFlag == 1;
        if (!configuration.isDefault) configuration.window = windowId;
        configuration.styleFolder = Refer(styleFolder, styleFolderInfo, styleFolderInfoSize);
        configuration.midiFolder = Refer(midiFolder, midiFolderInfo, midiFolderInfoSize);
        configuration.styleFile = Refer(styleFile, styleFileInfo, styleFileInfoSize);
        configuration.values = engine.settingsValues;
        configuration.texts = engine.settingsTexts;
        engine.image = configuration.Write();
        return int32_t(engine.image.size());
    });
}

void GetBuffer(uint8_t* data, int32_t size) {
    Export("GetBuffer", [&](CZephSeq& engine) {
        const std::vector<uint8_t> image = std::exchange(engine.image, {});
        if (data) std::copy_n(image.begin(), std::min(image.size(), size_t(std::max(size, 0))), data);
    });
}

void SetCfgValue(int32_t value) {
    Export("SetCfgValue", [&](CZephSeq& engine) { engine.settingsValues.push_back(value); });
}

void SetCfgString(const char* text) {
    Export("SetCfgString", [&](CZephSeq& engine) { engine.settingsTexts.emplace_back(View(text)); });
}

void GetCfgValue(int32_t* cursor, int32_t* value) {
    Export("GetCfgValue", [&](const CZephSeq& engine) {
        if (!cursor) return;
        const bool known = *cursor >= 0 && size_t(*cursor) < engine.settingsValues.size();
        if (known) Put(value, engine.settingsValues[size_t(*cursor)]);
        *cursor = known ? *cursor + 1 : -1;
    });
}

int32_t GetCfgString(int32_t* cursor, char* text, int32_t textSize) {
    return Export("GetCfgString", [&](const CZephSeq& engine) {
        if (!cursor) return 0;
        const bool known = *cursor >= 0 && size_t(*cursor) < engine.settingsTexts.size();
        const int32_t length = known ? CopyText(engine.settingsTexts[size_t(*cursor)], text, textSize) : 0;
        *cursor = known ? *cursor + 1 : -1;
        return length;
    });
}
