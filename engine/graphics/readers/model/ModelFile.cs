using SharpGLTF.Schema2;
using StbImageSharp;

namespace Engine;

/// <summary>
/// A model file whose meshes, clips and images are already decoded. This part of the work can run on any thread.
/// </summary>
internal sealed class ModelFile
{
    private readonly Node[] mRoots;
    /// <summary>
    /// True if the file has a single root without a transform. This node then becomes the root of the template, which
    /// doesn't need another object above it.
    /// </summary>
    private readonly bool mHasSingleRoot;
    /// <summary>The path of each node below the root of the template.</summary>
    private readonly Dictionary<Node, string> mPaths = [];
    private readonly Dictionary<(int Mesh, int Skin), Mesh> mMeshes = [];

    public ModelFile(ModelRoot root)
    {
        Root = root;
        Scene? scene = root.DefaultScene ?? root.LogicalScenes.FirstOrDefault();
        mRoots = [.. scene?.VisualChildren ?? []];
        mHasSingleRoot = mRoots is [var only] && only.LocalMatrix.IsIdentity && !IsAnimated(only);
        foreach (Node node in mRoots)
            AddNode(node, "");
        Clips = [.. root.LogicalAnimations.Select(clip => ModelClip.Create(clip, mPaths.GetValueOrDefault))];
        Images = [.. root.LogicalImages.Select(image => Texture.DecodeImage(image.Content.Content.ToArray()))];
    }

    public ModelRoot Root { get; }
    public IEnumerable<Mesh> Meshes => mMeshes.Values;
    public AnimationClip[] Clips { get; }
    /// <summary>The decoded images; null for an image in an unknown format.</summary>
    public ImageResult?[] Images { get; }

    /// <summary>Creates an object for each node of the file, with renderers on those that have a mesh.</summary>
    /// <param name="materials">
    /// The materials of the file in their order, and at the end one for parts without a material.
    /// </param>
    public SceneObject BuildTree(string name, Material[] materials)
    {
        var transforms = new Dictionary<Node, Transform>();
        var top = new SceneObject(name);
        foreach (Node node in mRoots)
            Build(node, mHasSingleRoot ? null : top.Transform);
        foreach ((Node node, Transform transform) in transforms)
            if (node.Mesh is not null)
                AddRenderer(node, transform.SceneObject);
        if (Clips.Length == 0)
            return top;
        var player = top.AddComponent<AnimationPlayer>();
        foreach (AnimationClip clip in Clips)
            player.AddClip(clip, clip.Name);
        // A model with a single clip plays it automatically.
        if (Clips is [var only])
            player.Clip = only;
        return top;

        // Creates the object for a node, and those for its children. Without a parent, the node becomes the top object.
        void Build(Node node, Transform? parent)
        {
            Transform transform = parent is null ? top.Transform : new SceneObject(GetName(node)).Transform;
            if (parent is not null)
            {
                transform.SetParent(parent, keepWorld: false);
                var local = node.LocalTransform.GetDecomposed();
                transform.LocalPosition = ModelSpace.ConvertPoint(local.Translation);
                transform.LocalRotation = ModelSpace.ConvertRotation(local.Rotation);
                transform.LocalScale = local.Scale;
            }
            transforms.Add(node, transform);
            foreach (Node child in node.VisualChildren)
                Build(child, transform);
        }

        void AddRenderer(Node node, SceneObject sceneObject)
        {
            Renderer renderer;
            if (node.Skin is { } skin)
            {
                var skinned = sceneObject.AddComponent<SkinnedMeshRenderer>();
                skinned.Mesh = GetMesh(node);
                skinned.Bones = [.. skin.Joints.Select(transforms.GetValueOrDefault)];
                skinned.RootBone = skinned.Bones.FirstOrDefault();
                renderer = skinned;
            }
            else
            {
                var rigid = sceneObject.AddComponent<MeshRenderer>();
                rigid.Mesh = GetMesh(node);
                renderer = rigid;
            }
            // The last material is for parts without one.
            IEnumerable<MeshPrimitive> parts = node.Mesh.Primitives.Where(ModelMesh.HasTriangles);
            renderer.SharedMaterials = [.. parts.Select(part => materials[part.Material?.LogicalIndex ?? ^1])];
        }
    }

    public static string GetName(Node node) => string.IsNullOrEmpty(node.Name) ? $"node{node.LogicalIndex}" : node.Name;

    private void AddNode(Node node, string parentPath)
    {
        string path = parentPath == "" ? GetName(node) : $"{parentPath}/{GetName(node)}";
        // A single root becomes the root of the template, and paths begin below that.
        if (mHasSingleRoot && node.VisualParent is null)
            path = "";
        mPaths.Add(node, path);
        if (node.Mesh is not null && !mMeshes.ContainsKey(GetMeshKey(node)))
            mMeshes.Add(GetMeshKey(node), ModelMesh.Create(node.Mesh, node.Skin, node.Mesh.Name ?? GetName(node)));
        foreach (Node child in node.VisualChildren)
            AddNode(child, path);
    }

    private Mesh GetMesh(Node node) => mMeshes[GetMeshKey(node)];
    private static (int, int) GetMeshKey(Node node) => (node.Mesh.LogicalIndex, node.Skin?.LogicalIndex ?? -1);

    private bool IsAnimated(Node node) =>
        Root.LogicalAnimations.Any(clip => clip.Channels.Any(channel => channel.TargetNode == node));
}
