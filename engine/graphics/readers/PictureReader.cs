using StbImageSharp;

namespace Engine;

/// <summary>
/// Reads .png and .jpg files. A ".sprites.json" beside the picture says how it is sampled and which sprites it has;
/// without one the whole picture is its only sprite. A ".cubemap" is such a picture too: what lies all around a place,
/// spread out like a map of the earth, with the view along z in its middle. Shaders look into it by "Around".
/// </summary>
internal sealed class PictureReader : AssetReader
{
    public const string SURROUNDINGS = ".cubemap";
    private const string SETTINGS = ".sprites.json";

    public override object? Prepare(string path, byte[] bytes) =>
        Texture.Unpack(bytes) ?? throw new AssetException(path, "", "the file is no .png or .jpg, or it is damaged");

    public override void Read(AssetSource source)
    {
        string name = Path.GetFileNameWithoutExtension(source.Path);
        Settings settings = ReadSettings(source);
        Texture texture = Texture.FromImage((ImageResult)source.Prepared!, settings.Mipmaps);
        texture.Name = name;
        texture.Filter = settings.Filter;
        // Its left and right edges are one place.
        texture.Wrap = source.Path.EndsWith(SURROUNDINGS) ? TextureWrap.Repeat : settings.Wrap;
        source.Add(texture);

        if (settings.Sprites.Count == 0)
            settings.Sprites.Add(new SpriteEntry());
        foreach (SpriteEntry entry in settings.Sprites)
            source.Add(entry.Make(source, texture, name, settings.PixelsPerUnit));
    }

    private static Settings ReadSettings(AssetSource source)
    {
        if (source.Beside(SETTINGS) is not { } bytes)
            return new Settings();
        string file = Path.ChangeExtension(source.Path, null) + SETTINGS;
        return JsonAsset.Convert<Settings>(file, JsonAsset.Parse(file, bytes), JsonAsset.PlainMapper);
    }

    private sealed class Settings
    {
        public TextureFilter Filter { get; init; } = TextureFilter.Linear;
        public TextureWrap Wrap { get; init; } = TextureWrap.Clamp;
        public bool Mipmaps { get; init; }
        public float PixelsPerUnit { get; init; } = 100;
        public List<SpriteEntry> Sprites { get; init; } = [];
    }

    private sealed class SpriteEntry
    {
        /// <summary>The picture's unless given.</summary>
        public string? Name { get; init; }
        /// <summary>Left, bottom, width, height in pixels; all of the picture unless given.</summary>
        public float[]? Rect { get; init; }
        /// <summary>Left, bottom, right, top.</summary>
        public float[]? Border { get; init; }
        public float[]? Pivot { get; init; }

        public Sprite Make(AssetSource source, Texture texture, string picture, float pixelsPerUnit)
        {
            string name = Name ?? picture;
            float[] r = Numbers(source, name, "rect", Rect, 4) ?? [0, 0, texture.Width, texture.Height];
            float[] b = Numbers(source, name, "border", Border, 4) ?? [0, 0, 0, 0];
            float[] p = Numbers(source, name, "pivot", Pivot, 2) ?? [0.5f, 0.5f];
            if (r[0] < 0 || r[1] < 0 || r[0] + r[2] > texture.Width || r[1] + r[3] > texture.Height)
                throw Error(source, name, $"its rectangle leaves the picture of {texture.Width} x {texture.Height}");
            var border = new Vector4(b[0], b[1], b[2], b[3]);
            var pivot = new Vector2(p[0], p[1]);
            return new Sprite(texture, new(r[0], r[1], r[2], r[3]), border, pivot, pixelsPerUnit) { Name = name };
        }

        private static float[]? Numbers(AssetSource source, string sprite, string what, float[]? values, int count) =>
            values is null || values.Length == count ? values
                : throw Error(source, sprite, $"\"{what}\" needs {count} numbers, not {values.Length}");

        private static AssetException Error(AssetSource source, string sprite, string problem) =>
            new(source.Path, $"sprite \"{sprite}\"", problem);
    }
}
