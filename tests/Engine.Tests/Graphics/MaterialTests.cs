using Xunit;

namespace Engine.Tests.Graphics;

public sealed class MaterialTests : WorldTest
{
    private const string EMPTY_PASS = """

        pass
        vertex
        fragment
        """;

    private const int QUEUE = 2450;
    private const float DEFAULT_POWER = 2.5f;

    private readonly Shader mShader = Shader.Parse("a", """
        shader "Test/A"
        fallback "Test/B"
        queue 2450
        tag Bloom true
        property float _Power 2.5
        property color _Tint E0B15A
        property texture _MainTex
        keyword DITHER GREY
        """ + EMPTY_PASS);

    private readonly Shader mFallback = Shader.Parse("b", "shader \"Test/B\"\ntag UseCameraDepth True" + EMPTY_PASS);

    [Fact]
    public void A_material_has_the_values_of_its_shader_until_it_gets_its_own()
    {
        var material = new Material(mShader);
        Assert.Equal(DEFAULT_POWER, material.GetFloat("_Power"));
        // The shader declares the colour E0B15A.
        Assert.Equal(0xE0 / 255f, material.GetColor("_Tint").R);
        // This value is the scale (1, 1) and the offset (0, 0) of the texture.
        Assert.Equal(new Vector4(1, 1, 0, 0), material.GetVector("_MainTex_ST"));
        Assert.Equal(1, material.PassCount);

        material.Set("_Power", 4);
        Assert.Equal(4, material.GetFloat("_Power"));
    }

    [Fact]
    public void The_queue_of_a_material_is_that_of_its_shader_unless_it_has_its_own()
    {
        var material = new Material(mShader);
        Assert.Equal(QUEUE, material.Queue);

        material.Queue = 3100;
        Assert.Equal(3100, material.Queue);

        // This value removes the material's own queue.
        material.Queue = -1;
        Assert.Equal(QUEUE, material.Queue);
    }

    [Fact]
    public void A_material_keeps_values_that_its_shader_does_not_declare()
    {
        var material = new Material(mFallback);
        material.Set("_Power", 7);
        Assert.Equal(7, material.GetFloat("_Power"));
        Assert.False(material.Has("_Power"));

        material.Shader = mShader;
        Assert.Equal(7, material.GetFloat("_Power"));
        Assert.True(material.Has("_Power"));

        material.Shader = null;
        Assert.Equal(7, material.GetFloat("_Power"));
        Assert.False(material.Has("_Power"));
        Assert.Equal(0, material.PassCount);
    }

    [Fact]
    public void CopyPropertiesFrom_copies_values_keywords_and_queue_but_not_the_shader()
    {
        var source = new Material(mShader) { Name = "gold", Queue = 2900 };
        source.Set("_Power", 1);
        source.SetKeyword("DITHER", true);
        var copy = new Material(mFallback);

        copy.CopyPropertiesFrom(source);
        source.Set("_Power", 2);
        source.SetKeyword("DITHER", false);

        Assert.Equal(1, copy.GetFloat("_Power"));
        Assert.Equal(2900, copy.Queue);
        Assert.Equal(["DITHER"], copy.Keywords);
        Assert.Equal(mFallback, copy.Shader);
    }

    [Fact]
    public void The_copy_constructor_also_copies_the_name_and_the_shader()
    {
        var copy = new Material(new Material(mShader) { Name = "gold" });

        Assert.Equal("gold", copy.Name);
        Assert.Equal(mShader, copy.Shader);
    }

    [Fact]
    public void CopyPropertiesFrom_removes_the_old_values()
    {
        var material = new Material(mShader);
        material.Set("_Power", 8);
        material.MainTexture = new Texture(1, 1);

        material.CopyPropertiesFrom(new Material(mShader));

        Assert.Equal(DEFAULT_POWER, material.GetFloat("_Power"));
        Assert.Null(material.MainTexture);
    }

    [Fact]
    public void Shaders_have_the_tags_of_their_fallbacks_until_these_are_destroyed()
    {
        Assert.Equal(mShader, Shader.Find("Test/A"));
        Assert.Equal("true", mShader.GetTag("Bloom"));
        // Only the fallback declares this tag.
        Assert.Equal("True", mShader.GetTag("UseCameraDepth"));
        Assert.Null(mShader.GetTag("None"));

        EngineObject.DestroyNow(mFallback);

        Assert.True(Shader.Find("Test/B") == null);
        Assert.Null(mShader.GetTag("UseCameraDepth"));
    }

    [Fact]
    public void A_renderer_copies_its_materials_once_and_does_not_destroy_the_copies()
    {
        var shared = new Material(mShader);
        MeshRenderer renderer = AddRenderer();
        renderer.SharedMaterials = [shared, null];

        Material copy = renderer.Materials[0]!;
        Assert.NotSame(shared, copy);
        Assert.Same(copy, renderer.Material);
        Assert.Equal([copy, null], renderer.SharedMaterials);

        EngineObject.DestroyNow(renderer.SceneObject);
        Step();
        Assert.True(copy != null);
        Assert.True(shared != null);
    }

    /// <summary>
    /// Games do this when a character changes its clothes: they destroy the old materials of its renderer, and assign those of
    /// the clothes, which are used again and again.
    /// </summary>
    [Fact]
    public void Destroying_the_own_materials_of_a_renderer_does_not_destroy_assigned_ones()
    {
        var assigned = new Material(mShader);
        MeshRenderer renderer = AddRenderer();
        for (int i = 0; i < 3; i++)
        {
            foreach (Material? own in renderer.Materials)
                EngineObject.Destroy(own);
            renderer.Materials = [assigned];
            Assert.Same(assigned, renderer.SharedMaterial);
        }

        renderer.SharedMaterials = null;
        Assert.Empty(renderer.Materials);
    }

    [Fact]
    public void A_copied_object_has_its_own_copies_of_changed_materials()
    {
        MeshRenderer source = AddRenderer();
        source.SharedMaterial = new Material(mShader);
        source.Material!.Set("_Power", 9);

        var copy = SceneObject.Copy(source.SceneObject).GetComponent<MeshRenderer>()!;
        source.Material.Set("_Power", 1);

        Assert.Equal(9, copy.SharedMaterial!.GetFloat("_Power"));
    }

    [Fact]
    public void A_shader_inherits_everything_that_it_does_not_replace()
    {
        Shader shader = Shader.Parse("c", "shader \"Test/C\"\nfrom \"Test/A\"\nproperty float _Power 4\nproperty float _Size 1");
        var material = new Material(shader);

        // The shader declares these two values itself.
        Assert.Equal(4, material.GetFloat("_Power"));
        Assert.Equal(1, material.GetFloat("_Size"));

        // It inherits the queue, the pass, the tags and the fallback of "Test/A".
        Assert.Equal(QUEUE, material.Queue);
        Assert.Equal(1, material.PassCount);
        Assert.Equal("true", shader.GetTag("Bloom"));
        Assert.Equal("True", shader.GetTag("UseCameraDepth"));

        // "Test/A" itself hasn't changed.
        Assert.Equal(DEFAULT_POWER, new Material(mShader).GetFloat("_Power"));
    }

    [Theory]
    [InlineData("shader \"A\"\nfrom \"Test/None\"", "line 2", "there is no shader \"Test/None\"")]
    [InlineData("shader \"A\"\nqueue many\npass", "line 2", "\"many\" isn't a number")]
    [InlineData("shader \"A\"\n\ncolour red", "line 3", "\"colour\" isn't a known statement")]
    [InlineData("shader \"A\"\npass\n  blend sometimes", "line 3", "must be one of off, alpha, add, multiply, premultiplied")]
    [InlineData("shader \"A\"\nproperty float", "line 2", "needs a type and a name")]
    [InlineData("shader \"A\"\npass\nvertex\nvoid main() {}", "", "needs a vertex and a fragment section")]
    [InlineData("queue 2000", "line 1", "must begin with")]
    public void An_error_in_a_shader_file_is_reported_with_its_line(string text, string line, string problem)
    {
        var error = Assert.Throws<AssetException>(() => Shader.Parse("Scene/Bad.shader", text));

        Assert.StartsWith(line == "" ? "Scene/Bad.shader:" : $"Scene/Bad.shader ({line}):", error.Message);
        Assert.Contains(problem, error.Message);
    }

    private static MeshRenderer AddRenderer() => new SceneObject("renderer").AddComponent<MeshRenderer>();
}
