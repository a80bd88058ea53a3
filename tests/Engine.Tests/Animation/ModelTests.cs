using Xunit;

namespace Engine.Tests.Animation;

/// <summary>Models that are read from .glb files, with the dancer of the sample game as the example.</summary>
public sealed class ModelTests : WorldTest
{
    private const string DANCER = "Prefab/Role/Dancer/dancer.glb";

    private readonly Content mContent = new();

    private SceneObject CreateDancer() => mContent.Read<Template>(DANCER).Instantiate();

    /// <summary>The files have a right-handed coordinate system, the engine a left-handed one.</summary>
    [Fact]
    public void A_model_faces_forward_and_is_not_mirrored()
    {
        SceneObject dancer = CreateDancer();

        Assert.True(FindBone(dancer, "Bip001 L Hand").Position.X < -0.1f);
        Assert.True(FindBone(dancer, "Bip001 R Hand").Position.X > 0.1f);
        // The dancer's ponytail is behind the head.
        float headZ = FindBone(dancer, "Bip001 Head").Position.Z;
        Assert.True(FindBone(dancer, "Bip001 Ponytail13").Position.Z < headZ - 0.1f);
        // The top of the head is at the height of a human.
        var head = (SkinnedMeshRenderer)dancer.Transform.Find("head")!.GetComponent<Renderer>()!;
        Assert.InRange(head.Bounds.Max.Y, 1.4f, 2f);
    }

    /// <summary>The normals from the file point outwards. Those calculated from the triangles must agree.</summary>
    [Fact]
    public void The_front_sides_of_a_models_triangles_point_outwards()
    {
        foreach (Mesh mesh in mContent.Read(DANCER).OfType<Mesh>())
        {
            Vector3[] storedNormals = mesh.Normals;
            mesh.RecalculateNormals();

            // If the front sides were inside, almost all normals would be inverted. A few differ anyway.
            int invertedCount = storedNormals.Zip(mesh.Normals).Count(pair => Vector3.Dot(pair.First, pair.Second) < 0);
            Assert.True(invertedCount < storedNormals.Length / 10,
                $"{mesh.Name}: {invertedCount} of {storedNormals.Length} normals point inwards");
        }
    }

    [Fact]
    public void Bones_do_not_deform_a_model_that_plays_no_clip()
    {
        SceneObject dancer = CreateDancer();
        var parts = new List<SkinnedMeshRenderer>();
        dancer.GetInChildren(parts);
        Assert.Equal(["body", "head", "weaponLeft", "weaponRight"], parts.Select(part => part.Name));

        foreach (SkinnedMeshRenderer part in parts)
        {
            Mesh mesh = part.Mesh!;
            Assert.Equal(mesh.BindPoses.Length, part.Bones.Length);
            // The bind pose is the inverse of the bone's matrix, so together they move nothing.
            for (int i = 0; i < part.Bones.Length; i++)
                Assert.True((mesh.BindPoses[i] * part.Bones[i]!.LocalToWorld).Translation.Length() < 1e-3f);
            Assert.All(mesh.BoneWeights, w => Assert.Equal(1, w.Weight0 + w.Weight1 + w.Weight2 + w.Weight3, 4));
        }
    }

    [Fact]
    public void A_mesh_from_another_file_uses_the_bones_with_the_same_names()
    {
        SceneObject dancer = CreateTemplateWithHead("Prefab/Role/Dancer/head_traveller.glb#head").Instantiate();

        var head = dancer.Transform.Find("head")!.GetComponent<SkinnedMeshRenderer>()!;
        Assert.Equal(head.Mesh!.BoneNames, head.Bones.Select(bone => bone!.Name));
        Assert.All(head.Bones, bone => Assert.True(bone!.IsChildOf(dancer.Transform)));
    }

    [Fact]
    public void A_mesh_from_another_file_whose_bones_are_missing_is_an_error()
    {
        var error = Assert.Throws<AssetException>(() => CreateTemplateWithHead("Prefab/Role/mount/Pony/pony.glb#body"));
        Assert.StartsWith("the mesh \"body\" needs bones that this template doesn't have: Bip002, ", error.Problem);
    }

    /// <summary>Returns a template that consists of the dancer with another mesh for the head.</summary>
    private Template CreateTemplateWithHead(string mesh) => mContent.Parse<Template>("dancer.prefab", $$"""
        { "from": "{{DANCER}}",
          "children": [ { "name": "head", "components": [ { "type": "SkinnedMeshRenderer", "mesh": "{{mesh}}" } ] } ] }
        """);

    [Fact]
    public void A_model_contains_its_clips_with_their_wrap_modes()
    {
        List<EngineObject> assets = mContent.Read(DANCER);
        Assert.IsType<Template>(assets[0]);

        AnimationPlayer player = CreateDancer().GetComponent<AnimationPlayer>()!;
        Assert.Equal(WrapMode.Loop, player["stand"]!.Wrap);
        Assert.Equal(WrapMode.ClampForever, player["die"]!.Wrap);
        Assert.Equal(WrapMode.Once, player["attack"]!.Wrap);
        Assert.Equal(player.Select(state => state.Clip), assets.OfType<AnimationClip>());
    }

    [Fact]
    public void Vertices_have_the_colours_of_the_palette()
    {
        // The dancer's sash has this colour.
        Color32 gold = new(0xE0, 0xB1, 0x5A);

        Color32[] colors = mContent.Read(DANCER).OfType<Mesh>().First().Colors;

        Assert.Contains(colors, color => IsSimilar(color, gold));

        static bool IsSimilar(Color32 a, Color32 b) =>
            Math.Abs(a.R - b.R) <= 2 && Math.Abs(a.G - b.G) <= 2 && Math.Abs(a.B - b.B) <= 2;
    }

    [Fact]
    public void A_material_file_replaces_the_models_own_material_of_the_same_name()
    {
        Material fromFile = mContent.Read<Material>("Prefab/Role/Common/player.mat");

        Assert.Same(fromFile, CreateDancer().GetInChildren<Renderer>()!.SharedMaterial);
        Assert.DoesNotContain(mContent.Read(DANCER), asset => asset is Material { Name: "player" });
    }

    [Fact]
    public void A_combined_mesh_contains_the_bones_of_all_its_parts()
    {
        Mesh[] parts = [.. mContent.Read(DANCER).OfType<Mesh>()];

        var combined = new Mesh();
        combined.Combine(
            [.. parts.Select(part => new CombineEntry(part, 0, Matrix4x4.Identity))],
            mergeSubmeshes: false,
            useTransforms: false);

        Assert.Equal(parts.Length, combined.SubmeshCount);
        Assert.Equal(parts.SelectMany(part => part.BindPoses), combined.BindPoses);
        // The bone indices of the last part come after the bones of all other parts.
        int previousBones = parts[..^1].Sum(part => part.BindPoses.Length);
        Assert.Equal(previousBones + parts[^1].BoneWeights[^1].Bone0, combined.BoneWeights[^1].Bone0);
    }

    [Theory]
    [InlineData("a.glb")]
    [InlineData("a.wav")]
    [InlineData("a.ogg")]
    public void The_error_for_a_broken_file_begins_with_its_name(string file)
    {
        var error = Assert.Throws<AssetException>(() => mContent.Parse<EngineObject>(file, "nonsense"));
        Assert.StartsWith(file, error.Message);
    }

    private static Transform FindBone(SceneObject root, string name)
    {
        var all = new List<Transform>();
        root.GetInChildren(all, inactive: true);
        return all.Single(bone => bone.Name == name);
    }
}
