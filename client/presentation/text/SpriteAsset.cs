using System.Globalization;
using System.Numerics;
using Engine;

namespace Kestrun.UI;

/// <summary>The images that can appear between words: all sprites of one texture.</summary>
public sealed class SpriteAsset
{
    public Texture? texSource;
    public List<SpriteInfor> listSpriteInfor = [];

    public SpriteAsset(string path)
    {
        // The list is empty if the file hasn't been downloaded yet.
        List<EngineObject> parts = [.. Game.ResMgr.Instance.LoadSubResources(path, typeof(Sprite)) ?? []];
        for (int i = 0; i < parts.Count; i++)
            if (parts[i] is Sprite sprite)
                listSpriteInfor.Add(new(i, sprite));
        if (listSpriteInfor.Count > 0)
            texSource = listSpriteInfor[0].sprite.Texture;
    }

    /// <summary>
    /// Returns the sprite with a name or with a number such as "#2". If it doesn't exist, returns the first sprite.
    /// </summary>
    public SpriteInfor GetSprite(string name)
    {
        // "#5" means the sprite with the ID 5. Every other text is a sprite's name.
        int id = -1;
        bool isNumber = name.StartsWith('#')
            && int.TryParse(name.AsSpan(1), NumberStyles.None, CultureInfo.InvariantCulture, out id);
        foreach (SpriteInfor sprite in listSpriteInfor)
            if (isNumber ? sprite.ID == id : sprite.name == name)
                return sprite;
        // An unknown sprite is replaced by the first one.
        return listSpriteInfor[0];
    }
}

/// <summary>A sprite of a <see cref="SpriteAsset"/>.</summary>
public sealed class SpriteInfor(int id, Sprite sprite)
{
    public int ID = id;
    public string name = sprite.Name;
    public Vector2 pivot = sprite.Pivot;
    public Rect rect = sprite.Rect;
    public Sprite sprite = sprite;
}
