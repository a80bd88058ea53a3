using System.Numerics;
using Engine;

namespace Kestrun;

/// <summary>
/// The flat space that contains the texts and images above entities (HUD meshes). A separate camera draws it over the
/// world.
/// </summary>
public interface IHudSpace
{
    /// <summary>The size of one unit of the interface design (1136 × 640 units) in this space.</summary>
    float unitPerPixel { get; }
    /// <summary>The size of one unit of the interface design in pixels of the screen.</summary>
    float pixelScale { get; }

    int GenerateInstanceId();

    /// <summary>
    /// Returns the parent object of all HUD meshes with the same tag, or null if there is no camera that would draw them.
    /// </summary>
    SceneObject? GetTagContainer(long tagId);
    /// <summary>
    /// Returns the parent object of all unused HUD meshes, or null if there is no camera that would draw them.
    /// </summary>
    SceneObject? GetPoolContainer();

    Material? GetOrCreateFontMaterial(Font? font, KxHudMesh.HudEffectType effect);
    Material? GetOrCreatSpriteMaterial(Sprite? sprite, KxHudMesh.HudEffectType effect);

    /// <summary>Converts a position in the world to this space.</summary>
    Vector3 CalcHudPosition(Vector3 position);
}
