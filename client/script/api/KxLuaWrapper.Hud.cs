using System.Numerics;
using Engine;

namespace Kestrun;

/// <content>
/// Texts and images above entities, which are removed together with their entity. Sizes and offsets are in design
/// units: the game's windows are designed for a screen of 1136 × 640 units.
/// </content>
public static partial class KxLuaWrapper
{
    private static HudMgr? Huds => Scene?.hudMgr as HudMgr;

    /// <summary>
    /// Creates a text (type 0) or an image (type 1) above an entity. Returns the ID of this text or image. 0 is a valid
    /// ID, too. The game hides texts and images with the name "name" when there isn't enough room, and moves those with
    /// the name "mark" to where the player can see them.
    /// </summary>
    /// <param name="entityId">The ID of the entity, or 0 to use SetHudMeshAnchorPos instead.</param>
    public static int CreateEntityHudMesh(string name, long entityId, HudMeshType hudType, TextAlign anchorType)
    {
        if (Huds is not { } huds)
            return 0;
        int instanceId = huds.CreateHudMesh(hudType, anchorType, name, entityId).instanceId;
        GetEntity(entityId)?.AddHudRelation(instanceId);
        return instanceId;
    }

    /// <summary>Shows or hides a text or an image.</summary>
    public static void ShowHudMesh(int instanceId, bool show) => Huds?.ShowHudMesh(instanceId, show);

    /// <summary>
    /// Returns the size of a text or an image. The size is only known after the text or image was drawn.
    /// </summary>
    public static Vector2 GetHudMeshSize(int instanceId) => Huds?.GetHudMeshSize(instanceId) ?? default;

    /// <summary>
    /// Returns the ID of the entity whose name or mark is at this position on the screen (in pixels), or 0 if there is
    /// none.
    /// </summary>
    public static long FindEntityByLabel(float x, float y) => Huds?.FindEntityByLabel(new(x, y)) ?? 0;

    /// <summary>True if the player can read the name above an entity.</summary>
    public static bool IsNameReadable(long entityId) => Huds?.IsNameReadable(entityId) ?? false;

    /// <summary>
    /// Finds the nearest free area on the screen for a small part of a window. Returns its lower left corner. All
    /// values are in pixels.
    /// </summary>
    public static Vector2 FindFreePosition(float x, float y, float width, float height) =>
        Huds?.FindFreePosition(new(x, y, width, height)) ?? new(x, y);

    /// <summary>
    /// True if a position in the world is on the screen and isn't hidden by a wall, a hill or a tree.
    /// </summary>
    public static bool IsInSight(float x, float y, float z) => Huds?.IsInSight(new(x, y, z)) ?? false;

    /// <summary>
    /// Returns the first solid point on the line from the camera to a position in the world. This is the position itself
    /// if no wall, hill or tree hides it.
    /// </summary>
    public static Vector3 FindVisiblePoint(float x, float y, float z)
    {
        Vector3 position = ScriptArguments.CheckPosition(x, y, z);
        Camera? camera = GlobalContext.mainCamera;
        return camera == null ? position : LineOfSight.FindVisiblePoint(camera.Transform.Position, position);
    }

    /// <summary>Sets a text and how it looks.</summary>
    public static void SetTextMeshProperties(
        int instanceId, string? text, Color col, Font? font, int fontSize, FontStyle fontStyle,
        KxHudMesh.HudEffectType effectType, Color outlineCol, float outlineSize) =>
        Huds?.SetTextMeshProperties(
            instanceId, text, col, font, fontSize, fontStyle, effectType, outlineCol, outlineSize);

    /// <summary>Shows an image, and removes those that AddSpriteMeshSprite has added to the same ID.</summary>
    public static void SetSpriteMeshProperties(int instanceId, Sprite? sprite) =>
        Huds?.SetSpriteMeshProperties(instanceId, sprite);

    /// <summary>Adds an image on top of those that are already shown with this ID.</summary>
    public static void AddSpriteMeshSprite(
        int instanceId, Sprite? sprite, KxSpriteMesh.SliceType sliceType, float spriteSizeX, float spriteSizeY,
        float spriteOffsetX, float spriteOffsetY, float fillAmount) =>
        Huds?.AddSpriteMeshSprite(
            instanceId, sprite, sliceType, new(spriteSizeX, spriteSizeY), new(spriteOffsetX, spriteOffsetY), fillAmount);

    /// <summary>Replaces one of the images that are shown with this ID.</summary>
    public static void SetSpriteImage(int instanceId, int spriteIndex, Sprite? sprite) =>
        Huds?.SetSpriteImage(instanceId, spriteIndex, sprite);

    /// <summary>Sets how much of an image is shown, from 0 for nothing to 1 for all of it.</summary>
    public static void SetSpriteFillAmount(int instanceId, int spriteIndex, float fillAmount) =>
        Huds?.SetSpriteFillAmount(instanceId, spriteIndex, fillAmount);

    /// <summary>Moves one of the images that are shown with this ID.</summary>
    public static void SetSpritePixelOffset(int instanceId, int spriteIndex, float offsetX, float offsetY) =>
        Huds?.SetSpritePixelOffset(instanceId, spriteIndex, new(offsetX, offsetY));

    /// <summary>
    /// Places a text or an image at a position in the world. Only for those that were created with the entity ID 0.
    /// </summary>
    public static void SetHudMeshAnchorPos(int instanceId, float x, float y, float z) =>
        Huds?.SetHudMeshAnchorPos(instanceId, new(x, y, z));

    /// <summary>Moves a text or an image in the world, by a distance in metres.</summary>
    public static void SetHudMeshAnchorOffset(int instanceId, float offsetX, float offsetY, float offsetZ = 0) =>
        Huds?.SetHudMeshAnchorOffset(instanceId, offsetX, offsetY, offsetZ);

    /// <summary>Moves a text or an image on the screen.</summary>
    public static void SetHudMeshPixelOffset(int instanceId, float offsetX, float offsetY) =>
        Huds?.SetHudMeshPixelOffset(instanceId, offsetX, offsetY);

    /// <summary>Removes a text or an image.</summary>
    public static void DestroyHudMesh(int instanceId) => Huds?.DestroyHudMesh(instanceId);

    /// <summary>Removes all texts and images above an entity.</summary>
    public static void DestroyEntityHudMeshes(long entityId)
    {
        Huds?.DestroyHudMeshByTagId(entityId);
        GetEntity(entityId)?.ClearHudRelations();
    }

    /// <summary>
    /// Hides all texts and images above an entity, or shows them again. They are also hidden while the entity is
    /// invisible.
    /// </summary>
    public static void SetActiveEntityHudMeshes(long entityId, bool active) =>
        Huds?.SetActiveHudMeshByTagId(entityId, active);

    /// <summary>Does nothing.</summary>
    public static void CheckIsOpenMultipleMount() { }
}
