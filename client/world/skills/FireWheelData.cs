using Newtonsoft.Json.Linq;

namespace Kestrun.Data;

/// <summary>Steers as <see cref="ForwardControlData"/> does.</summary>
/// <param name="configData">The figures for it come first; what follows belongs to the server.</param>
public sealed class FireWheelData(BaseCoreData coreData, JToken? configData)
    : ForwardControlData(coreData, (configData as JArray)?.First);
