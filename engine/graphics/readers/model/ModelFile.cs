using SharpGLTF.Schema2;
using StbImageSharp;

namespace Engine;

/// <summary>A model file, unpacked as far as that can be done on any thread.</summary>
internal sealed class ModelFile
{
    private readonly Node[] mRoots;
    private readonly bool mIsRootModel;
    private readonly Dictionary<Node, string> mPaths = [];
    private readonly Dictionary<(int Mesh, int Skin), Mesh> mMeshes = [];

    public ModelFile(ModelRoot root)
    {
        Root = root;
        Scene? scene = root.DefaultScene ?? root.LogicalScenes.FirstOrDefault();
        mRoots = [.. scene?.VisualChildren ?? []];
        mIsRootModel = mRoots is [var only] && only.LocalMatrix.IsIdentity && !IsAnimated(only);
        foreach (Node node in mRoots)
            AddNode(node, "");
        Clips = [.. root.LogicalAnimations.Select(clip => ModelClip.Make(clip, mPaths.GetValueOrDefault))];
        Pictures = [.. root.LogicalImages.Select(image => Texture.Unpack(image.Content.Content.ToArray()))];
    }

    public ModelRoot Root { get; }
    public IEnumerable<Mesh> Meshes => mMeshes.Values;
    public AnimationClip[] Clips { get; }
    /// <summary>Null for a picture of a kind that can't be read.</summary>
    public ImageResult?[] Pictures { get; }

    /// <summary>The objects that the file's nodes stand for, with renderers on those that show something.</summary>
    /// <param name="materials">The file's in their order, and one for what has none.</param>
    public SceneObject BuildTree(string name, Material[] materials)
    {
        var made = new Dictionary<Node, Transform>();
        var top = new SceneObject(name);
        foreach (Node node in mRoots)
            Build(node, mIsRootModel ? null : top.Transform);
        foreach ((Node node, Transform at) in made)
            if (node.Mesh is not null)
                AddRenderer(node, at.SceneObject);
        if (Clips.Length == 0)
            return top;
        var player = top.AddComponent<AnimationPlayer>();
        foreach (AnimationClip clip in Clips)
            player.AddClip(clip, clip.Name);
        // A model that can do only one thing does it by itself.
        if (Clips is [var only])
            player.Clip = only;
        return top;

        void Build(Node node, Transform? parent)
        {
            Transform at = parent is null ? top.Transform : new SceneObject(NameOf(node)).Transform;
            if (parent is not null)
            {
                at.SetParent(parent, keepWorld: false);
                var local = node.LocalTransform.GetDecomposed();
                at.LocalPosition = Mirror.Point(local.Translation);
                at.LocalRotation = Mirror.Rotation(local.Rotation);
                at.LocalScale = local.Scale;
            }
            made.Add(node, at);
            foreach (Node child in node.VisualChildren)
                Build(child, at);
        }

        void AddRenderer(Node node, SceneObject thing)
        {
            Renderer renderer;
            if (node.Skin is { } skin)
            {
                var skinned = thing.AddComponent<SkinnedMeshRenderer>();
                skinned.Mesh = MeshOf(node);
                skinned.Bones = [.. skin.Joints.Select(made.GetValueOrDefault)];
                skinned.RootBone = skinned.Bones.FirstOrDefault();
                renderer = skinned;
            }
            else
            {
                var plain = thing.AddComponent<MeshRenderer>();
                plain.Mesh = MeshOf(node);
                renderer = plain;
            }
            IEnumerable<MeshPrimitive> parts = node.Mesh.Primitives.Where(ModelMesh.IsSolid);
            renderer.SharedMaterials = [.. parts.Select(part => materials[part.Material?.LogicalIndex ?? ^1])];
        }
    }

    public static string NameOf(Node node) => string.IsNullOrEmpty(node.Name) ? $"node{node.LogicalIndex}" : node.Name;

    private void AddNode(Node node, string parentPath)
    {
        string path = parentPath == "" ? NameOf(node) : $"{parentPath}/{NameOf(node)}";
        if (mIsRootModel && node.VisualParent is null)
            path = "";
        mPaths.Add(node, path);
        if (node.Mesh is not null && !mMeshes.ContainsKey(KeyOf(node)))
            mMeshes.Add(KeyOf(node), ModelMesh.Make(node.Mesh, node.Skin, node.Mesh.Name ?? NameOf(node)));
        foreach (Node child in node.VisualChildren)
            AddNode(child, path);
    }

    private Mesh MeshOf(Node node) => mMeshes[KeyOf(node)];
    private static (int, int) KeyOf(Node node) => (node.Mesh.LogicalIndex, node.Skin?.LogicalIndex ?? -1);

    private bool IsAnimated(Node node) =>
        Root.LogicalAnimations.Any(clip => clip.Channels.Any(channel => channel.TargetNode == node));
}
