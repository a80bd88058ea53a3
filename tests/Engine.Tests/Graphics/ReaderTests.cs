using System.Text;
using Xunit;

namespace Engine.Tests.Graphics;

public sealed class ReaderTests : WorldTest
{
    private static readonly Color32 mRed = new(255, 0, 0), mBlue = new(0, 0, 255);

    [Fact]
    public void A_picture_brings_its_sprites_and_its_lowest_row_first()
    {
        byte[] png = Picture().EncodePng();
        var plain = new Source("UI/Leaf.png", png);
        var texture = Assert.IsType<Texture>(plain.Read()[0]);
        Assert.Equal([mRed, mRed, mBlue, mBlue], texture.GetPixels());
        var whole = Assert.IsType<Sprite>(plain.Assets[1]);
        Assert.Equal(("Leaf", new Rect(0, 0, 2, 2)), (whole.Name, whole.Rect));

        var cut = new Source("UI/Leaf.png", png)
        {
            Settings = """
                {
                  "filter": "Point", "wrap": "Repeat",
                  "sprites": [ { "name": "low", "rect": [0, 0, 2, 1], "border": [1, 0, 0, 0], "pivot": [0, 1] } ]
                }
                """,
        };
        cut.Read();
        Assert.Equal((TextureFilter.Point, TextureWrap.Repeat), (((Texture)cut.Assets[0]).Filter, ((Texture)cut.Assets[0]).Wrap));
        var low = Assert.IsType<Sprite>(Assert.Single(cut.Assets[1..]));
        Assert.Equal(
            ("low", new Rect(0, 0, 2, 1), new Vector4(1, 0, 0, 0), new Vector2(0, 1)),
            (low.Name, low.Rect, low.Border, low.Pivot));
    }

    [Fact]
    public void A_material_brings_its_shader_and_its_values()
    {
        var source = new Source("Scene/Gold.mat", """
            { "shader": "Engine/Lit", "queue": 2450, "keywords": ["RIM"],
              "values": { "_Color": "#FF0000", "_RimWidth": 3, "_Offset": [0, 0.5], "_MainTex": "Scene/Leaf.png" } }
            """);
        Texture picture = source.Others["Scene/Leaf.png"] = Picture();
        var material = Assert.IsType<Material>(Assert.Single(source.Read()));
        Assert.Equal(
            ("Gold", 2450, new Color(1, 0, 0), 3f),
            (material.Name, material.Queue, material.Color, material.GetFloat("_RimWidth")));
        Assert.Equal((new Vector4(0, 0.5f, 0, 0), picture), (material.GetVector("_Offset"), material.MainTexture));
        Assert.True(material.HasKeyword("RIM"));
    }

    [Theory]
    [InlineData("a.png", "nonsense", "a.png: the file is no .png or .jpg")]
    [InlineData("a.mat", "{ \"shader\": \"Nobody\" }", "a.mat (line 1): there is no shader \"Nobody\"")]
    [InlineData("a.mat", "{ \"shader\": \"Engine/Lit\",\n \"values\": { \"_MainTex\": \"b.png\" } }", "a.mat: there is no \"b.png\"")]
    [InlineData("a.mat", "{ \"shader\": \"Engine/Lit\",\n\n \"queue\": [] }", "a.mat (line 3): ")]
    [InlineData("a.mat", "{ \"shader\": ", "a.mat (line 1): the file ends")]
    public void A_broken_file_is_named_with_the_place(string file, string text, string message) =>
        Assert.StartsWith(message, Assert.Throws<AssetException>(() => new Source(file, text).Read()).Message);

    private static Texture Picture()
    {
        var texture = new Texture(2, 2);
        texture.SetPixels([mRed, mRed, mBlue, mBlue]);
        return texture;
    }

    private sealed class Source : AssetSource
    {
        public Source(string path, byte[] bytes)
        {
            (Path, Bytes) = (path, bytes);
            Prepared = Reader.Prepare(path, bytes);
        }

        public Source(string path, string text) : this(path, Encoding.UTF8.GetBytes(text)) { }

        public string? Settings;
        public readonly Dictionary<string, Texture> Others = [];
        public readonly List<EngineObject> Assets = [];

        private AssetReader Reader => AssetReader.FindByExtension(System.IO.Path.GetExtension(Path))!;
        public override string Path { get; }
        public override byte[] Bytes { get; }
        public override byte[]? ReadSiblingFile(string suffix) =>
            Settings is null || suffix != ".sprites.json" ? null : Encoding.UTF8.GetBytes(Settings);
        public override EngineObject? Find(string other, Type type) =>
            Others.TryGetValue(other, out Texture? found) ? found : throw new AssetException(Path, "", $"there is no \"{other}\"");
        public override void Report(string place, string problem) => throw new AssetException(Path, place, problem);
        public override void Add(EngineObject asset) => Assets.Add(asset);

        public List<EngineObject> Read()
        {
            Reader.Read(this);
            return Assets;
        }
    }
}
