using System.Globalization;
using System.Numerics;
using Engine;

namespace Kestrun.UI;

/// <summary>The pictures that can stand between words: all sprites of one texture.</summary>
public sealed class SpriteAsset
{
    public Texture? texSource;
    public List<SpriteInfor> listSpriteInfor = [];

    public SpriteAsset(string path)
    {
        // None while the game still fetches them.
        List<EngineObject> parts = [.. Game.ResMgr.Instance.LoadSubResources(path, typeof(Sprite)) ?? []];
        for (int i = 0; i < parts.Count; i++)
            if (parts[i] is Sprite sprite)
                listSpriteInfor.Add(new(i, sprite));
        if (listSpriteInfor.Count > 0)
            texSource = listSpriteInfor[0].sprite.Texture;
    }

    /// <summary>By its name, or by its number as "#2"; the first one in place of a missing one.</summary>
    public SpriteInfor Find(string name)
    {
        int id = -1;
        bool isNumber = name.StartsWith('#')
            && int.TryParse(name.AsSpan(1), NumberStyles.None, CultureInfo.InvariantCulture, out id);
        foreach (SpriteInfor sprite in listSpriteInfor)
            if (isNumber ? sprite.ID == id : sprite.name == name)
                return sprite;
        return listSpriteInfor[0];
    }
}

/// <summary>One of them.</summary>
public sealed class SpriteInfor(int id, Sprite sprite)
{
    public int ID = id;
    public string name = sprite.Name;
    public Vector2 pivot = sprite.Pivot;
    public Rect rect = sprite.Rect;
    public Sprite sprite = sprite;
}
