namespace Engine.Tests.UI;

/// <summary>The sample game's colours, sprites and fonts, so that pictures of controls look like the game.</summary>
internal sealed class Skin
{
    public static readonly Color Ink = Hex("1B2030"), Parchment = Hex("F3E6C8"), Gold = Hex("E0B15A"),
        Leaf = Hex("6FA04E"), Terracotta = Hex("C4623F"), Sky = Hex("8CC6E7"), Night = Hex("2A3557"),
        Danger = Hex("D64545"), Mana = Hex("4C8DD8");

    private readonly Dictionary<string, Sprite> mSprites =
        File.Read("skin.png").OfType<Sprite>().ToDictionary(sprite => sprite.Name);

    public Sprite this[string name] => mSprites[name];
    public Font TextFont { get; } = File.Read("WRYH.ttf").OfType<Font>().Single();
    public Font TitleFont { get; } = File.Read("AveriaSerif-Bold.ttf").OfType<Font>().Single();

    private static Color Hex(string text) =>
        Color.TryParse(text, out Color color) ? color : throw new FormatException(text);

    /// <summary>A file of the sample game, read as the game reads it.</summary>
    private sealed class File(string path) : AssetSource
    {
        private readonly List<EngineObject> mAssets = [];

        public override string Path => path;
        public override byte[] Bytes => System.IO.File.ReadAllBytes(FullName(path));

        public static List<EngineObject> Read(string path)
        {
            AssetReader reader = AssetReader.For(System.IO.Path.GetExtension(path))!;
            var file = new File(path) { Prepared = reader.Prepare(path, new File(path).Bytes) };
            reader.Read(file);
            return file.mAssets;
        }

        public override byte[]? Beside(string suffix) =>
            System.IO.File.ReadAllBytes(FullName(System.IO.Path.ChangeExtension(path, null) + suffix));

        public override EngineObject? Find(string path, Type type) => null;
        public override void Report(string place, string problem) =>
            throw new AssetException(path, place, problem);
        public override void Add(EngineObject asset) => mAssets.Add(asset);

        private static string FullName(string path) => System.IO.Path.Combine(AppContext.BaseDirectory, "Skin", path);
    }
}
