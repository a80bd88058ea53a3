using Engine;

namespace Kestrun.Packer;

/// <summary>
/// Creates navigation meshes. A ".navmesh" file names the models of the ground, and describes the entities that walk
/// on it:
/// <code>{ "ground": ["walkable.glb"], "slope": 45, "step": 0.4, "radius": 0.3 }</code>
/// The models are in the same folder. They have the same position in the scene as in their own files.
/// </summary>
internal static class NavMeshCompiler
{
    public const string EXTENSION = ".navmesh";

    /// <exception cref="AssetException">The mesh can't be created. The exception says what is wrong and where.</exception>
    public static byte[] Compile(string file)
    {
        MeshDefinition definition = ReadDefinition(file);
        var triangles = new List<System.Numerics.Vector3>();
        foreach (string model in definition.Ground)
            AddTriangles(GetModelPath(file, model), triangles);
        NavMesh mesh = NavBaker.Bake(triangles, definition);
        if (mesh.IsEmpty)
            throw new AssetException(file, "", "this ground has no walkable surface");
        return mesh.ToBytes();
    }

    /// <summary>Returns the full names of the models from which the mesh is created.</summary>
    public static IEnumerable<string> FindModels(PackFile file)
    {
        string folder = file.Name[..(file.Name.LastIndexOf('/') + 1)];
        return ReadDefinition(file.Path).Ground.Select(model => folder + model);
    }

    private static MeshDefinition ReadDefinition(string file)
    {
        var definition = JsonAsset.Convert<MeshDefinition>(
            file, JsonAsset.Parse(file, File.ReadAllBytes(file)), JsonAsset.PlainSerializer);
        if (definition.Ground.Length == 0)
            throw new AssetException(file, "", "\"ground\" must name at least one model");
        string? missing = Array.Find(definition.Ground, model => !File.Exists(GetModelPath(file, model)));
        if (missing is not null)
            throw new AssetException(file, "", $"there is no model \"{missing}\" in the same folder");
        return definition;
    }

    private static string GetModelPath(string file, string model) => Path.Combine(Path.GetDirectoryName(file)!, model);

    /// <summary>Adds the corners of all triangles in a model, with their positions in the scene.</summary>
    private static void AddTriangles(string path, List<System.Numerics.Vector3> triangles)
    {
        byte[] bytes = File.ReadAllBytes(path);
        AssetReader reader = AssetReader.FindByExtension(Path.GetExtension(path))
            ?? throw new AssetException(path, "", "this type of file isn't supported");
        using var emptyChecker = new AssetChecker([]);
        var packFile = new PackFile(path, Path.GetFileName(path), "");
        var model = new CheckedAsset(emptyChecker, packFile, bytes, reader.Prepare(path, bytes));
        reader.Read(model);

        SceneObject root = model.Assets.OfType<Template>().First().Instantiate();
        var renderers = new List<MeshRenderer>();
        root.GetInChildren(renderers, inactive: true);
        foreach (MeshRenderer renderer in renderers)
        {
            if (renderer.Mesh.OrNull() is not { } mesh)
                continue;
            for (int submesh = 0; submesh < mesh.SubmeshCount; submesh++)
                foreach (int corner in mesh.GetTriangles(submesh))
                    triangles.Add(renderer.Transform.TransformPoint(mesh.Positions[corner]));
        }
        EngineObject.DestroyNow(root);
        foreach (EngineObject asset in model.Assets)
            EngineObject.DestroyNow(asset);
    }

    private sealed record MeshDefinition : NavBakeSettings
    {
        public string[] Ground { get; init; } = [];
    }
}
