using System.Numerics;
using Engine;
using Kestrun.Com;

namespace Kestrun;

/// <summary>The content of a HUD mesh. Scripts use the numbers.</summary>
public enum HudMeshType { Text = 0, Sprite = 1 }

/// <content>
/// Creates, finds and destroys HUD meshes (the texts and images above entities) by their instance IDs. An unknown ID is
/// logged and has no other effect.
/// </content>
public sealed partial class HudMgr
{
    private const int textMeshPoolSize = 100;
    private const int spriteMeshPoolSize = 100;

    private readonly Dictionary<int, KxHudMesh> mHudMeshes = [];
    private readonly Queue<KxTextMesh> mTextMeshPool = new();
    private readonly Queue<KxSpriteMesh> mSpriteMeshPool = new();
    private int mCurInstanceId;

    public int GenerateInstanceId() => mCurInstanceId++;

    /// <param name="tagId">Usually the entity's ID. All meshes with the same tag can be destroyed together.</param>
    /// <param name="autoDestroyTime">Seconds after which the mesh is destroyed; 0 for never.</param>
    public KxHudMesh CreateHudMesh(
        HudMeshType type, TextAlign anchorType, string name, long tagId, float autoDestroyTime = 0)
    {
        KxHudMesh mesh = type == HudMeshType.Text
            ? CreateTextMesh(name, tagId, autoDestroyTime)
            : CreateSpriteMesh(name, tagId, autoDestroyTime);
        mesh.SetAnchorType(anchorType);
        return mesh;
    }

    public KxTextMesh CreateTextMesh(string name, long tagId, float autoDestroyTime = 0)
    {
        if (!mTextMeshPool.TryDequeue(out KxTextMesh? mesh))
            mesh = new KxTextMesh(this);
        return Activate(mesh, name, tagId, autoDestroyTime);
    }

    public KxSpriteMesh CreateSpriteMesh(string name, long tagId, float autoDestroyTime = 0)
    {
        if (!mSpriteMeshPool.TryDequeue(out KxSpriteMesh? mesh))
            mesh = new KxSpriteMesh(this);
        return Activate(mesh, name, tagId, autoDestroyTime);
    }

    public void DestroyHudMesh(int instanceId)
    {
        if (GetHudMesh(instanceId) is { } mesh)
            DestroyHudMesh(mesh);
    }

    public void DestroyHudMesh(KxHudMesh mesh)
    {
        if (!mHudMeshes.Remove(mesh.instanceId))
            return;
        if (mesh is KxTextMesh text && mTextMeshPool.Count < textMeshPoolSize)
        {
            text.Inactive();
            mTextMeshPool.Enqueue(text);
        }
        else if (mesh is KxSpriteMesh sprite && mSpriteMeshPool.Count < spriteMeshPoolSize)
        {
            sprite.Inactive();
            mSpriteMeshPool.Enqueue(sprite);
        }
        else
        {
            mesh.Destroy();
        }
    }

    public void DestroyHudMeshByTagId(long tagId)
    {
        List<KxHudMesh> found = ListPool<KxHudMesh>.Get();
        foreach (KxHudMesh mesh in mHudMeshes.Values)
            if (mesh.tagId == tagId)
                found.Add(mesh);
        foreach (KxHudMesh mesh in found)
            DestroyHudMesh(mesh);
        ListPool<KxHudMesh>.Release(found);
        if (mHudTagContainers.TryGetValue(tagId, out SceneObject? container) && container.Transform.ChildCount == 0)
        {
            mHudTagContainers.Remove(tagId);
            EngineObject.Destroy(container);
        }
    }

    public void SetActiveHudMeshByTagId(long tagId, bool isActive)
    {
        foreach (KxHudMesh mesh in mHudMeshes.Values)
            if (mesh.tagId == tagId)
                mesh.SetActive(isActive);
    }

    /// <summary>
    /// Returns the mesh with this ID, or null. In contrast to <see cref="GetHudMesh"/>, it doesn't log an error for an
    /// unknown ID.
    /// </summary>
    public KxHudMesh? TryGetHudMesh(int instanceId) => mHudMeshes.GetValueOrDefault(instanceId);

    public KxHudMesh? GetHudMesh(int instanceId)
    {
        if (TryGetHudMesh(instanceId) is { } mesh)
            return mesh;
        LogHelper.Error($"GetHudMesh failed. instaceId doesn't exist.(instanceId = {instanceId})");
        return null;
    }

    public KxTextMesh? GetTextMesh(int instanceId) => GetMeshAs<KxTextMesh>(instanceId, "GetTextMesh", "TextMesh");
    public KxSpriteMesh? GetSpriteMesh(int instanceId) => GetMeshAs<KxSpriteMesh>(instanceId, "GetSpriteMesh", "SpriteMesh");

    [Given] public void SetHudMeshActive(int instanceId, bool isActive) => GetHudMesh(instanceId)?.SetActive(isActive);
    public void ShowHudMesh(int instanceId, bool isShown) => GetHudMesh(instanceId)?.Show(isShown);
    public Vector2 GetHudMeshSize(int instanceId) => GetHudMesh(instanceId)?.hudSize ?? default;
    public void SetHudMeshAnchorPos(int instanceId, Vector3 position) => GetHudMesh(instanceId)?.SetAnchorPos(position);

    public void SetHudMeshAnchorOffset(int instanceId, float x, float y, float z = 0) =>
        GetHudMesh(instanceId)?.SetAnchorOffset(new(x, y, z));

    public void SetHudMeshPixelOffset(int instanceId, float x, float y) =>
        GetHudMesh(instanceId)?.SetPixelOffset(new(x, y));

    public void SetTextMeshProperties(
        int instanceId, string? text, Color color, Font? font, int fontSize, FontStyle fontStyle,
        KxHudMesh.HudEffectType effectType, Color outlineColor, float outlineSize)
    {
        if (GetTextMesh(instanceId) is not { } mesh)
            return;
        mesh.SetFont(font, fontSize, fontStyle);
        mesh.SetText(text);
        mesh.SetColor(color);
        mesh.SetEffectType(effectType);
        mesh.SetOutline(outlineColor, outlineSize);
    }

    public void SetSpriteMeshProperties(int instanceId, Sprite? sprite) => GetSpriteMesh(instanceId)?.SetSprite(sprite);

    public void AddSpriteMeshSprite(
        int instanceId, Sprite? sprite, KxSpriteMesh.SliceType sliceType, Vector2 size, Vector2 offset, float fillAmount) =>
        GetSpriteMesh(instanceId)?.AddSprite(sprite, sliceType, size, offset, fillAmount);

    public void SetSpriteImage(int instanceId, int spriteIndex, Sprite? sprite) =>
        GetSpriteMesh(instanceId)?.SetSpriteImage(spriteIndex, sprite);

    public void SetSpriteFillAmount(int instanceId, int spriteIndex, float fillAmount) =>
        GetSpriteMesh(instanceId)?.SetSpriteFillAmount(spriteIndex, fillAmount);

    public void SetSpritePixelOffset(int instanceId, int spriteIndex, Vector2 offset) =>
        GetSpriteMesh(instanceId)?.SetSpritePixelOffset(spriteIndex, offset);

    bool IHudMeshes.TryMoveHudMesh(int instanceId, Vector3 anchor)
    {
        KxHudMesh? mesh = TryGetHudMesh(instanceId);
        mesh?.SetAnchorPos(anchor);
        return mesh is not null;
    }

    /// <summary>
    /// Sets whether the owner of a mesh is visible. An unknown ID isn't logged as an error, because an entity that is
    /// out of view may call this in each frame after its meshes have been destroyed.
    /// </summary>
    void IHudMeshes.SetHudMeshActive(int instanceId, bool isActive) => TryGetHudMesh(instanceId)?.SetOwnerVisible(isActive);

    private T Activate<T>(T mesh, string name, long tagId, float autoDestroyTime) where T : KxHudMesh
    {
        mesh.Reactive(name, tagId);
        mHudMeshes[mesh.instanceId] = mesh;
        if (name is ENTITY_NAME or MARK_NAME)
        {
            // It fades in as soon as there is room for it.
            mesh.Opacity = 0;
            mesh.HasRoom = false;
        }
        if (autoDestroyTime > 0)
        {
            var timer = (SequenceTween)EffectHelper.CreateTween(TweenType.Sequence)!;
            timer.AppendInterval(autoDestroyTime);
            timer.AppendCallback(OnDestroyTime, mesh, mesh.instanceId);
            EffectHelper.ExecuteTween(timer);
        }
        return mesh;
    }

    /// <summary>
    /// Destroys a mesh when its time is over. The ID is compared too, because the mesh may have been destroyed earlier
    /// and be in use again with another ID.
    /// </summary>
    private void OnDestroyTime(object?[] args)
    {
        if (args is [KxHudMesh mesh, int instanceId] && ReferenceEquals(TryGetHudMesh(instanceId), mesh))
            DestroyHudMesh(mesh);
    }

    private T? GetMeshAs<T>(int instanceId, string method, string kind) where T : KxHudMesh
    {
        KxHudMesh? mesh = GetHudMesh(instanceId);
        if (mesh is not null and not T)
            LogHelper.Error($"{method} failed. Hud is not {kind}.(instanceId = {instanceId})");
        return mesh as T;
    }

    private void DestroyAllMeshes()
    {
        foreach (KxHudMesh mesh in mHudMeshes.Values.Concat(mTextMeshPool).Concat(mSpriteMeshPool))
            mesh.Destroy();
        mHudMeshes.Clear();
        mTextMeshPool.Clear();
        mSpriteMeshPool.Clear();
        mCurInstanceId = 0;
    }
}
