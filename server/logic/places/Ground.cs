using System.Collections.Concurrent;
using Engine;
using Kestrun.Config;
using Newtonsoft.Json.Linq;

namespace Kestrun.Server;

/// <summary>Where one can stand and walk in a scene: the same ground that clients have.</summary>
internal static class Ground
{
    private static readonly ConcurrentDictionary<int, Lazy<NavMesh>> mScenes = [];
    /// <summary>Scenes may share theirs.</summary>
    private static readonly ConcurrentDictionary<string, Lazy<NavMesh>> mMeshes = [];

    /// <summary>
    /// Reads them in the background, so that nobody waits for it who only starts the server. Whoever needs one earlier reads it himself:
    /// he may be in the way of all who could do it for him.
    /// </summary>
    public static void Prepare(IEnumerable<int> scenes)
    {
        Lazy<NavMesh>[] grounds = [.. scenes.Select(Of).Where(ground => !ground.IsValueCreated)];
        if (grounds.Length > 0)
            Task.Run(() => Array.ForEach(grounds, ground => _ = ground.Value));
    }

    /// <param name="scene">The row of the table "scene".</param>
    public static Lazy<NavMesh> Of(int scene) => mScenes.GetOrAdd(scene, row => new(() =>
    {
        string file = Tables.Find<SceneConfig>(ResourceDefine.SceneCfg, row)!.scenePath!;
        byte[] text = Published.Current.TryRead(file) ?? throw new InvalidDataException($"there is no scene \"{file}\"");
        string mesh = (string?)JObject.Parse(TextAsset.Decode(text))["navMesh"] ??
            throw new InvalidDataException($"the scene \"{file}\" has no ground");
        return mMeshes.GetOrAdd(mesh, path => new(() => Read(path))).Value;
    }));

    private static NavMesh Read(string path) =>
        (NavMesh)AssetReader.For(Path.GetExtension(path))!.Prepare(path, Published.Current.Read(path))!;
}
