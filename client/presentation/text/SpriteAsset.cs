using Engine;

namespace Kestrun.UI;

/// <summary>The pictures that can stand between words.</summary>
public sealed class SpriteAsset
{
    public SpriteAsset(string path)
    {
        foreach (EngineObject part in Game.ResMgr.Instance.LoadSubResources(path, typeof(Sprite)) ?? [])
        {
            if (part is Sprite sprite)
                listSpriteInfor.Add(new() { ID = listSpriteInfor.Count, name = sprite.Name, sprite = sprite });
        }

        if (listSpriteInfor.Count > 0)
            texSource = listSpriteInfor[0].sprite.Texture;
    }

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
