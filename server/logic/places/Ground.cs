using System.Collections.Concurrent;
using Engine;
using Kestrun.Config;
using Newtonsoft.Json.Linq;

namespace Kestrun.Server;

/// <summary>Where one can stand and walk in a scene: the same ground that clients have.</summary>
internal static class Ground
{
    /// <summary>Scenes may share theirs.</summary>
    private static readonly ConcurrentDictionary<string, Lazy<NavMesh>> mMeshes = [];

    /// <param name="scene">The row of the table "scene".</param>
    public static NavMesh Of(int scene)
    {
        string file = Tables.Find<SceneConfig>(ResourceDefine.SceneCfg, scene)!.scenePath!;
        byte[] text = Published.Current.TryRead(file) ?? throw new InvalidDataException($"there is no scene \"{file}\"");
        string mesh = (string?)JObject.Parse(TextAsset.Decode(text))["navMesh"] ??
            throw new InvalidDataException($"the scene \"{file}\" has no ground");
        return mMeshes.GetOrAdd(mesh, path => new(() => Read(path))).Value;
    }

    private static NavMesh Read(string path) =>
        (NavMesh)AssetReader.For(Path.GetExtension(path))!.Prepare(path, Published.Current.Read(path))!;
}
