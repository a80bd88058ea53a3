using Newtonsoft.Json.Linq;

namespace Kestrun.Data;

/// <summary>Moves the hero like <see cref="ForwardControlData"/>.</summary>
/// <param name="configData">
/// The first element has the values for <see cref="ForwardControlData"/>. The other elements are only for the server.
/// </param>
public sealed class FireWheelData(BaseCoreData coreData, JToken? configData)
    : ForwardControlData(coreData, (configData as JArray)?.First);
