using System.Collections.Concurrent;
using System.Numerics;
using Engine;
using Kestrun.Config;
using Newtonsoft.Json.Linq;
using SharpGLTF.Schema2;

namespace Kestrun.Server;

/// <summary>Where one can stand and walk in a scene: the same ground that clients have.</summary>
internal static class Ground
{
    /// <summary>Scenes may share theirs.</summary>
    private static readonly ConcurrentDictionary<string, Lazy<NavMesh>> mMeshes = [];

    /// <param name="scene">The row of the table "scene".</param>
    public static NavMesh Of(int scene)
    {
        string file = Path.GetFileName(Tables.Find<SceneConfig>(ResourceDefine.SceneCfg, scene)!.scenePath!);
        string recipe = (string)JObject.Parse(Resources.Read(file))["navMesh"]!;
        return mMeshes.GetOrAdd(recipe, name => new(() => Bake(name))).Value;
    }

    private static NavMesh Bake(string name)
    {
        JObject recipe = JObject.Parse(Resources.Read(name));
        var settings = new NavBakeSettings
        {
            Slope = (float)recipe["slope"]!,
            Step = (float)recipe["step"]!,
            Radius = (float)recipe["radius"]!,
        };
        string folder = name[..(name.LastIndexOf('/') + 1)];
        return NavBaker.Bake([.. recipe["ground"]!.SelectMany(model => ReadTriangles(folder + model))], settings);
    }

    /// <summary>Model files show the world in a mirror.</summary>
    private static List<Vector3> ReadTriangles(string model)
    {
        using System.IO.Stream file = Resources.Open(model)!;
        var triangles = new List<Vector3>();
        foreach (var node in ModelRoot.ReadGLB(file).LogicalNodes)
        {
            foreach (MeshPrimitive part in node.Mesh?.Primitives ?? [])
            {
                Vector3[] corners = [.. part.GetVertexAccessor("POSITION").AsVector3Array()
                    .Select(corner => Vector3.Transform(corner, node.WorldMatrix) * new Vector3(-1, 1, 1))];
                foreach ((int a, int b, int c) in part.GetTriangleIndices())
                    triangles.AddRange([corners[a], corners[c], corners[b]]);
            }
        }
        return triangles;
    }
}
