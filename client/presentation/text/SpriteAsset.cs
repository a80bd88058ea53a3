using Engine;

namespace Kestrun.UI;

/// <summary>The pictures that can stand between words.</summary>
public sealed class SpriteAsset
{
    public Texture? texSource;
    public List<SpriteInfor> listSpriteInfor = [];
}

/// <summary>One of them.</summary>
public sealed class SpriteInfor
{
    public int ID;
    public string name = "";
    public Sprite sprite = null!;
}
