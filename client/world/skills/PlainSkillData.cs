using Newtonsoft.Json.Linq;

namespace Kestrun.Data;

// Skills whose special part the server plays alone. The tables name their classes all the same.

public sealed class BeatBackData(BaseCoreData coreData, JToken? configData) : SpecialSkillData(coreData, configData);
public sealed class BlinkData(BaseCoreData coreData, JToken? configData) : SpecialSkillData(coreData, configData);
public sealed class GatherToPointData(BaseCoreData coreData, JToken? configData) : SpecialSkillData(coreData, configData);
