using System.Collections.Concurrent;
using Engine;
using Kestrun.Config;
using Newtonsoft.Json.Linq;

namespace Kestrun.Server;

/// <summary>
/// The navigation meshes of all scenes, which show where entities can stand and walk. Clients use the same ones.
/// </summary>
internal static class NavMeshes
{
    private static readonly ConcurrentDictionary<int, Lazy<NavMesh>> mMeshesByScene = [];
    /// <summary>The meshes by their files, because several scenes can have the same one.</summary>
    private static readonly ConcurrentDictionary<string, Lazy<NavMesh>> mMeshesByFile = [];

    /// <summary>
    /// Loads the meshes of some scenes in the background, so that the server starts quickly. Code that needs a mesh
    /// before that loads the mesh itself. It doesn't wait for the background task, which might never start if all
    /// threads were waiting for it.
    /// </summary>
    public static void LoadInBackground(IEnumerable<int> scenes)
    {
        Lazy<NavMesh>[] meshes = [.. scenes.Select(Get).Where(mesh => !mesh.IsValueCreated)];
        if (meshes.Length > 0)
            Task.Run(() => Array.ForEach(meshes, mesh => _ = mesh.Value));
    }

    /// <summary>Returns the mesh of a scene, which is loaded when it is first used.</summary>
    /// <param name="scene">The scene's row in the table "scene".</param>
    public static Lazy<NavMesh> Get(int scene) => mMeshesByScene.GetOrAdd(scene, row => new(() =>
    {
        string file = Tables.Find<SceneConfig>(ResourceDefine.SceneCfg, row)!.scenePath!;
        byte[] text = PublishedVersion.Current.ReadIfExists(file) ??
            throw new InvalidDataException($"the published game has no scene \"{file}\"");
        string mesh = (string?)JObject.Parse(TextAsset.Decode(text))["navMesh"] ??
            throw new InvalidDataException($"the scene \"{file}\" has no \"navMesh\"");
        return mMeshesByFile.GetOrAdd(mesh, path => new(() => Read(path))).Value;
    }));

    private static NavMesh Read(string path) =>
        (NavMesh)AssetReader.FindByExtension(Path.GetExtension(path))!.Prepare(path, PublishedVersion.Current.Read(path))!;
}
