using System.Numerics;
using Engine;

namespace Kestrun;

/// <content>
/// Texts and pictures above entities, each by its number. They go with the entity for which they were made. Texts that are
/// called "name" make room for nearer ones and for windows; what is called "mark" stays whole beside windows and other marks.
/// </content>
public static partial class KxLuaWrapper
{
    private static HudMgr? Huds => Scene?.hudMgr as HudMgr;

    /// <summary>Hangs a text (0) or a picture (1) above somebody; gives its number, from 0 on.</summary>
    public static int CreateEntityHudMesh(string name, long entityId, HudMeshType hudType, TextAlign anchorType)
    {
        if (Huds is not { } huds)
            return 0;
        int instanceId = huds.CreateHudMesh(hudType, anchorType, name, entityId).instanceId;
        GetEntity(entityId)?.AddHudRelation(instanceId);
        return instanceId;
    }

    /// <summary>Shows one, or hides it.</summary>
    public static void ShowHudMesh(int instanceId, bool show) => Huds?.ShowHudMesh(instanceId, show);

    /// <summary>How large it is, in units of the design, once it has been drawn.</summary>
    public static Vector2 GetHudMeshSize(int instanceId) => Huds?.GetHudMeshSize(instanceId) ?? default;

    /// <summary>Whose name or mark is seen at a place of the screen, in pixels; 0 for nobody's.</summary>
    public static long GetNamedAt(float x, float y) => Huds?.FindNamed(new(x, y)) ?? 0;

    /// <summary>Whether the player reads somebody's name above him.</summary>
    public static bool IsNameRead(long entityId) => Huds?.IsNameRead(entityId) ?? false;

    /// <summary>
    /// Where a window's sign can lie, on a canvas that gives way, so that nothing covers it: the lower left corner that is
    /// nearest to this one. All in pixels.
    /// </summary>
    public static Vector2 FindRoom(float x, float y, float width, float height) => Huds?.FindRoom(new(x, y, width, height)) ?? new(x, y);

    /// <summary>Whether a place of the world is in the picture, with no wall, hill or tree before it.</summary>
    public static bool IsInSight(float x, float y, float z) => Huds?.IsInSight(new(x, y, z)) ?? false;

    /// <summary>Writes a text.</summary>
    public static void SetTextMeshProperties(
        int instanceId, string? text, Color col, Font? font, int fontSize, FontStyle fontStyle,
        KxHudMesh.HudEffectType effectType, Color outlineCol, float outlineSize) =>
        Huds?.SetTextMeshProperties(
            instanceId, text, col, font, fontSize, fontStyle, effectType, outlineCol, outlineSize);

    /// <summary>Shows one picture alone.</summary>
    public static void SetSpriteMeshProperties(int instanceId, Sprite? sprite) =>
        Huds?.SetSpriteMeshProperties(instanceId, sprite);

    /// <summary>Puts a picture over those that it shows.</summary>
    public static void AddSpriteMeshSprite(
        int instanceId, Sprite? sprite, KxSpriteMesh.SliceType sliceType, float spriteSizeX, float spriteSizeY,
        float spriteOffsetX, float spriteOffsetY, float fillAmount) =>
        Huds?.AddSpriteMeshSprite(
            instanceId, sprite, sliceType, new(spriteSizeX, spriteSizeY), new(spriteOffsetX, spriteOffsetY), fillAmount);

    /// <summary>Changes one of its pictures for another.</summary>
    public static void SetSpriteImage(int instanceId, int spriteIndex, Sprite? sprite) =>
        Huds?.SetSpriteImage(instanceId, spriteIndex, sprite);

    /// <summary>Shows so much of a picture, from 0 to 1.</summary>
    public static void SetSpriteFillAmount(int instanceId, int spriteIndex, float fillAmount) =>
        Huds?.SetSpriteFillAmount(instanceId, spriteIndex, fillAmount);

    /// <summary>Moves one of its pictures, in units of the design.</summary>
    public static void SetSpritePixelOffset(int instanceId, int spriteIndex, float offsetX, float offsetY) =>
        Huds?.SetSpritePixelOffset(instanceId, spriteIndex, new(offsetX, offsetY));

    /// <summary>Hangs one of nobody's, made for 0, at a place of the world.</summary>
    public static void SetHudMeshAnchorPos(int instanceId, float x, float y, float z) =>
        Huds?.SetHudMeshAnchorPos(instanceId, new(x, y, z));

    /// <summary>Moves all of it, in metres of the world.</summary>
    public static void SetHudMeshAnchorOffset(int instanceId, float offsetX, float offsetY, float offsetZ = 0) =>
        Huds?.SetHudMeshAnchorOffset(instanceId, offsetX, offsetY, offsetZ);

    /// <summary>Moves all of it, in units of the design.</summary>
    public static void SetHudMeshPixelOffset(int instanceId, float offsetX, float offsetY) =>
        Huds?.SetHudMeshPixelOffset(instanceId, offsetX, offsetY);

    /// <summary>Takes one down.</summary>
    public static void DestroyHudMesh(int instanceId) => Huds?.DestroyHudMesh(instanceId);

    /// <summary>Takes down all that hangs above somebody.</summary>
    public static void DestroyEntityHudMeshes(long entityId)
    {
        Huds?.DestroyHudMeshByTagId(entityId);
        GetEntity(entityId)?.ClearHudRelations();
    }

    /// <summary>Hides all that hangs above somebody, or shows it again. While he isn't seen, neither is that.</summary>
    public static void SetActiveEntityHudMeshes(long entityId, bool active) =>
        Huds?.SetActiveHudMeshByTagId(entityId, active);

    /// <summary>Scripts ask for it, though there is nothing to be checked.</summary>
    public static void CheckIsOpenMultipleMount() { }
}
