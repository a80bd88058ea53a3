using StbImageSharp;

namespace Engine;

/// <summary>
/// Reads .png and .jpg files. A ".sprites.json" file next to the image contains its filter and its sprites; without
/// one, the whole image is a single sprite. A ".cubemap" file is also an image: a panorama in all directions, arranged
/// like a map of the world, with the view along z in the middle. Shaders read it with the function "Around".
/// </summary>
internal sealed class ImageReader : AssetReader
{
    public const string PANORAMA_EXTENSION = ".cubemap";
    private const string SETTINGS_EXTENSION = ".sprites.json";

    public override object? Prepare(string path, byte[] bytes) =>
        Texture.DecodeImage(bytes) ?? throw new AssetException(path, "", "this isn't a .png or .jpg file, or it is damaged");

    public override void Read(AssetSource source)
    {
        string name = Path.GetFileNameWithoutExtension(source.Path);
        Settings settings = ReadSettings(source);
        Texture texture = Texture.FromImage((ImageResult)source.Prepared!, settings.Mipmaps);
        texture.Name = name;
        texture.Filter = settings.Filter;
        // A panorama shows all directions, so its right edge continues at its left edge.
        texture.Wrap = source.Path.EndsWith(PANORAMA_EXTENSION) ? TextureWrap.Repeat : settings.Wrap;
        source.Add(texture);

        if (settings.Sprites.Count == 0)
            settings.Sprites.Add(new SpriteEntry());
        foreach (SpriteEntry entry in settings.Sprites)
            source.Add(entry.CreateSprite(source, texture, name, settings.PixelsPerUnit));
    }

    private static Settings ReadSettings(AssetSource source)
    {
        byte[]? bytes = source.ReadSiblingFile(SETTINGS_EXTENSION);
        if (bytes is null)
            return new Settings();
        string file = Path.ChangeExtension(source.Path, null) + SETTINGS_EXTENSION;
        return JsonAsset.Convert<Settings>(file, JsonAsset.Parse(file, bytes), JsonAsset.PlainSerializer);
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
        /// <summary>
        /// The name of the sprite. By default it is the name of the image file without its extension.
        /// </summary>
        public string? Name { get; init; }
        /// <summary>
        /// The sprite's rectangle: left, bottom, width and height in pixels. By default it is the whole image.
        /// </summary>
        public float[]? Rect { get; init; }
        /// <summary>The widths of the left, bottom, right and top borders in pixels.</summary>
        public float[]? Border { get; init; }
        public float[]? Pivot { get; init; }

        public Sprite CreateSprite(AssetSource source, Texture texture, string imageName, float pixelsPerUnit)
        {
            string name = Name ?? imageName;
            float[] r = CheckCount(source, name, "rect", Rect, count: 4) ?? [0, 0, texture.Width, texture.Height];
            float[] b = CheckCount(source, name, "border", Border, count: 4) ?? [0, 0, 0, 0];
            float[] p = CheckCount(source, name, "pivot", Pivot, count: 2) ?? [0.5f, 0.5f];
            var rect = new Rect(r[0], r[1], r[2], r[3]);
            if (r[0] < 0 || r[1] < 0 || r[0] + r[2] > texture.Width || r[1] + r[3] > texture.Height)
                throw Error(source, name, $"\"rect\" must lie inside the image, which has {texture.Width} x {texture.Height} pixels");
            var border = new Vector4(b[0], b[1], b[2], b[3]);
            var pivot = new Vector2(p[0], p[1]);
            return new Sprite(texture, rect, border, pivot, pixelsPerUnit) { Name = name };
        }

        /// <summary>Returns the values, which may be null. Throws an exception if their number is wrong.</summary>
        private static float[]? CheckCount(AssetSource source, string sprite, string setting, float[]? values, int count)
        {
            if (values is not null && values.Length != count)
                throw Error(source, sprite, $"\"{setting}\" needs {count} numbers, not {values.Length}");
            return values;
        }

        private static AssetException Error(AssetSource source, string sprite, string problem) =>
            new(source.Path, $"sprite \"{sprite}\"", problem);
    }
}
