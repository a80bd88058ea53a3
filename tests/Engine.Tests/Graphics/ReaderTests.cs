/*
 * Feeds small files from memory to the asset readers and checks the assets or the error that comes
 * out. Source stands between a test and a reader: it picks the reader by the path's extension and
 * has it prepare the bytes in the constructor. Read then passes the Source itself to the reader,
 * which calls back for sibling files and other assets, reports problems and hands over its results
 * through Add. Settings and OtherAssets therefore have to be filled before Read is called.
 */
using System.Text;
using Xunit;

namespace Engine.Tests.Graphics;

/// <summary>Tests the readers of image and material files.</summary>
public sealed class ReaderTests : WorldTest
{
    private static readonly Color32 mRed = new(255, 0, 0), mBlue = new(0, 0, 255);

    [Fact]
    public void An_image_file_becomes_a_texture_and_a_sprite_of_the_whole_image()
    {
        Color32[] pixels = [mRed, mRed, mBlue, mBlue];
        var image = new Texture(2, 2);
        image.SetPixels(pixels);
        var source = new Source("UI/Leaf.png", image.EncodePng());

        List<EngineObject> assets = source.Read();

        var texture = Assert.IsType<Texture>(assets[0]);
        Assert.Equal(pixels, texture.GetPixels());
        var sprite = Assert.IsType<Sprite>(assets[1]);
        // Without settings, the sprite is named after the file, without its folder and extension.
        Assert.Equal("Leaf", sprite.Name);
        Assert.Equal(new Rect(0, 0, 2, 2), sprite.Rect);
    }

    [Fact]
    public void A_settings_file_defines_the_sprites_of_an_image()
    {
        var source = new Source("UI/Leaf.png", CreateImage().EncodePng())
        {
            Settings = """
                {
                  "filter": "Point", "wrap": "Repeat",
                  "sprites": [ { "name": "low", "rect": [0, 0, 2, 1], "border": [1, 0, 0, 0], "pivot": [0, 1] } ]
                }
                """,
        };

        List<EngineObject> assets = source.Read();

        var texture = Assert.IsType<Texture>(assets[0]);
        Assert.Equal(TextureFilter.Point, texture.Filter);
        Assert.Equal(TextureWrap.Repeat, texture.Wrap);
        // The slice leaves out the texture at index 0. Exactly one sprite may remain, so the
        // listed sprites replace the one of the whole image instead of joining it.
        var sprite = Assert.IsType<Sprite>(Assert.Single(assets[1..]));
        Assert.Equal("low", sprite.Name);
        Assert.Equal(new Rect(0, 0, 2, 1), sprite.Rect);
        Assert.Equal(new Vector4(1, 0, 0, 0), sprite.Border);
        Assert.Equal(new Vector2(0, 1), sprite.Pivot);
    }

    [Fact]
    public void A_material_file_defines_the_shader_the_queue_the_keywords_and_the_values()
    {
        var source = new Source("Scene/Gold.mat", """
            { "shader": "Engine/Lit", "queue": 2450, "keywords": ["RIM"],
              "values": { "_Color": "#FF0000", "_RimWidth": 3, "_Offset": [0, 0.5], "_MainTex": "Scene/Leaf.png" } }
            """);
        Texture image = CreateImage();
        // The key has to be the same text as the value of "_MainTex", since Find compares whole
        // paths.
        source.OtherAssets["Scene/Leaf.png"] = image;

        var material = Assert.IsType<Material>(Assert.Single(source.Read()));

        Assert.Equal("Gold", material.Name);
        Assert.Equal(2450, material.Queue);
        Assert.True(material.HasKeyword("RIM"));
        Assert.Equal(new Color(1, 0, 0), material.Color);
        Assert.Equal(3, material.GetFloat("_RimWidth"));
        // The file gives two numbers only; the missing components become 0.
        Assert.Equal(new Vector4(0, 0.5f, 0, 0), material.GetVector("_Offset"));
        Assert.Equal(image, material.MainTexture);
    }

    [Theory]
    [InlineData("a.png", "nonsense", "a.png: this isn't a .png or .jpg file")]
    [InlineData("a.mat", "{ \"shader\": \"Nobody\" }", "a.mat (line 1): there is no shader \"Nobody\"")]
    [InlineData("a.mat", "{ \"shader\": \"Engine/Lit\",\n \"values\": { \"_MainTex\": \"b.png\" } }", "a.mat: there is no \"b.png\"")]
    [InlineData("a.mat", "{ \"shader\": \"Engine/Lit\",\n\n \"queue\": [] }", "a.mat (line 3): ")]
    [InlineData("a.mat", "{ \"shader\": ", "a.mat (line 1): the file ends")]
    public void An_error_in_a_file_is_reported_with_the_file_and_the_line(string file, string text, string expectedMessage)
    {
        // The constructor call belongs inside the lambda, because it already runs Prepare, which
        // may throw as well as Read.
        var error = Assert.Throws<AssetException>(() => new Source(file, text).Read());
        Assert.StartsWith(expectedMessage, error.Message);
    }

    /// <summary>Returns an image with a red lower row and a blue upper row.</summary>
    private static Texture CreateImage()
    {
        var texture = new Texture(2, 2);
        texture.SetPixels([mRed, mRed, mBlue, mBlue]);
        return texture;
    }

    /// <summary>A file in memory.</summary>
    private sealed class Source : AssetSource
    {
        public Source(string path, byte[] bytes)
        {
            Path = path;
            Bytes = bytes;
            // Path has to be set before this line, because Reader looks at its extension. An
            // object initializer runs after the constructor, so Settings is still null here and
            // can only have an effect in Read.
            Prepared = Reader.Prepare(path, bytes);
        }

        public Source(string path, string text) : this(path, Encoding.UTF8.GetBytes(text)) { }

        /// <summary>The content of the ".sprites.json" file next to an image; null if there is none.</summary>
        public string? Settings;
        /// <summary>The assets of other files, by their paths.</summary>
        public readonly Dictionary<string, Texture> OtherAssets = [];
        private readonly List<EngineObject> mAssets = [];

        private AssetReader Reader => AssetReader.FindByExtension(System.IO.Path.GetExtension(Path))!;
        public override string Path { get; }
        public override byte[] Bytes { get; }
        public override byte[]? ReadSiblingFile(string suffix) =>
            Settings is null || suffix != ".sprites.json" ? null : Encoding.UTF8.GetBytes(Settings);
        /// <summary>
        /// The requested type is ignored, as only textures are stored. The error names the file
        /// that asks, not the missing one, and its place is empty, which gives "a.mat: there is no
        /// "b.png"" without a line.
        /// </summary>
        public override EngineObject? Find(string path, Type type) =>
            OtherAssets.TryGetValue(path, out Texture? found) ? found : throw new AssetException(Path, "", $"there is no \"{path}\"");
        /// <summary>
        /// Throwing ends the reading at the first problem and lets Assert.Throws see it.
        /// </summary>
        public override void Report(string place, string problem) => throw new AssetException(Path, place, problem);
        public override void Add(EngineObject asset) => mAssets.Add(asset);

        /// <summary>Reads the file, and returns its assets.</summary>
        public List<EngineObject> Read()
        {
            // The results arrive through Add during this call. A second call would append to the
            // same list, so each Source is read once.
            Reader.Read(this);
            return mAssets;
        }
    }
}
