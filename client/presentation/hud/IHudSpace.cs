using System.Numerics;
using Engine;

namespace Kestrun;

/// <summary>
/// The flat space in which texts and pictures hang above entities: a camera of its own draws it over the world.
/// </summary>
public interface IHudSpace
{
    /// <summary>Units of the space for one unit of the 1136 × 640 design.</summary>
    float unitPerPixel { get; }
    /// <summary>Pixels of the screen for one unit of the design.</summary>
    float pixelScale { get; }

    int GenerateInstanceId();

    /// <summary>The object below which all that belongs together hangs; none where nothing can be seen.</summary>
    SceneObject? GetTagContainer(long tagId);
    /// <summary>The object below which those wait that nobody needs.</summary>
    SceneObject? GetPoolContainer();

    Material? GetOrCreateFontMaterial(Font? font, KxHudMesh.HudEffectType effect);
    Material? GetOrCreatSpriteMaterial(Sprite? sprite, KxHudMesh.HudEffectType effect);

    /// <summary>Where a place of the world is seen.</summary>
    Vector3 CalcHudPosition(Vector3 position);
}
