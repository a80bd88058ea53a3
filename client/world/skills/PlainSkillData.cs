using Newtonsoft.Json.Linq;

namespace Kestrun.Data;

// Only the server executes the special part of these skills. The client needs the classes because the tables name them.

public sealed class BeatBackData(BaseCoreData coreData, JToken? configData) : SpecialSkillData(coreData, configData);
public sealed class BlinkData(BaseCoreData coreData, JToken? configData) : SpecialSkillData(coreData, configData);
public sealed class GatherToPointData(BaseCoreData coreData, JToken? configData) : SpecialSkillData(coreData, configData);
