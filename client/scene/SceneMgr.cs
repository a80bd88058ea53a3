using System.Numerics;
using Engine;
using Kestrun.Entity;
using Kestrun.Game;

namespace Kestrun;

/// <summary>
/// Keeps the hero and other important entities visible. Obstacles between them and the camera become transparent,
/// together with all objects attached to them, and become opaque again later. Entities never become transparent; behind
/// them the hero is shown as a silhouette.
/// </summary>
public sealed partial class SceneMgr(SceneManager scene) : BaseMgr(scene, nameof(SceneMgr))
{
    /// <summary>Seconds for a complete fade between opaque and invisible.</summary>
    private const float ditherFadeTime = 0.5f;
    private const float ditherFadeAlpha = 0.35f;
    private const float OPAQUE = 1;
    /// <summary>
    /// An obstacle that is this close to the camera's line of sight, in metres, fades even if it doesn't hide the hero,
    /// because it would fill much of the screen.
    /// </summary>
    private const float NEAR_RADIUS = 1.4f;
    /// <summary>
    /// A large obstacle also fades if it stands in front of the hero or next to the line of sight. An obstacle is large
    /// if its width to each side, divided by its distance from the camera, is at least this number. An example is a
    /// tree eight metres away, with the camera under its branches.
    /// </summary>
    private const float MIN_LARGE_WIDTH = 0.3f;
    /// <summary>Large obstacles are searched for within this distance from the line of sight, in metres.</summary>
    private const float LARGE_SEARCH_RADIUS = 6;
    /// <summary>Large obstacles are searched for along this part of the line from the camera to the hero.</summary>
    private const float LARGE_SEARCH_PART = 0.8f;
    /// <summary>
    /// Obstacles within this many metres in front of the hero don't fade, because the hero only leans against them.
    /// </summary>
    private const float HERO_CLEARANCE = 1;
    /// <summary>Metres from the hero's feet to the top of the head.</summary>
    private const float HERO_HEIGHT = 1.7f;
    /// <summary>A large obstacle only fades if its top is at least this many metres above the camera.</summary>
    private const float MIN_LARGE_HEIGHT = 2;
    private const string KEYWORD = "DITHER";
    private const string PROPERTY = "_Dither";

    /// <summary>
    /// The render queue of transparent obstacles. They must be drawn after everything that is visible through them.
    /// </summary>
    private const int TRANSPARENT_QUEUE = 3000;

    private static readonly int mDitherProperty = Shader.GetPropertyId(PROPERTY);

    private readonly SceneManager mScene = scene;
    /// <summary>The obstacles that are not completely opaque.</summary>
    private readonly Dictionary<MeshRenderer, FadingObstacle> mDitherTweens = [];
    private readonly List<RayHit> mHits = [];
    private readonly List<MeshRenderer> mRenderers = [];
    /// <summary>The obstacles that must be transparent in this frame.</summary>
    private List<MeshRenderer> mCameraRaycastRenderers = [];
    private List<MeshRenderer> mLastRenderers = [];

    /// <summary>FadeIn makes an obstacle opaque, FadeOut makes it transparent.</summary>
    public enum DitherFadeType { FadeIn = 0, FadeOut = 1 }

    /// <param name="Original">The original material, which the obstacle may share with other objects.</param>
    /// <param name="Queue">The render queue of the original material.</param>
    private readonly record struct FadingObstacle(TweenHandle Tween, Material Original, Material Transparent, int Queue);

    /// <summary>The IDs of the entities that are kept visible in addition to the hero.</summary>
    public long[] otherTargets { get; set; } = [];

    private static int ObstacleLayers => Layers.Mask("Default", "ModelNormal");

    // OnUninit doesn't clear anything, because the player still sees the scene while a lost connection is restored.
    public override void OnBefore() => Clear();
    public override void OnLoop() => UpdateCameraRaycast();
    public override void OnAfter() => Clear();

    public void UpdateCameraRaycast()
    {
        Camera? camera = GlobalContext.mainCamera;
        if (camera == null || mScene.GetHeroData() is not { } hero)
            return;
        Vector3 eye = camera.Transform.Position;
        Vector3 target = hero.coreData.position;
        UpdateSilhouette(eye, target);

        // Keep the obstacles of the last frame, and reuse the other list for those of this frame.
        (mLastRenderers, mCameraRaycastRenderers) = (mCameraRaycastRenderers, mLastRenderers);
        mCameraRaycastRenderers.Clear();

        target += HERO_CLEARANCE * Vectors.NormalizeOrZero(eye - target);
        // Search in both directions, because the meshes of walls may have only one side.
        AddObstacles(eye, target);
        AddObstacles(target, eye);
        // Branches can hide the hero's head without hiding the feet.
        AddObstacles(eye, target + HERO_HEIGHT * Vector3.UnitY);
        // Obstacles near the camera fill much of the screen, even if they don't hide the hero.
        AddObstaclesNear(eye, Vector3.Lerp(eye, target, 0.5f), NEAR_RADIUS);
        AddLargeObstacles(eye, Vector3.Lerp(eye, target, LARGE_SEARCH_PART));
        foreach (long other in otherTargets)
        {
            Collider? body = mScene.GetObjectById<BaseEntity>(other)?.transform.OrNull()?.GetComponent<Collider>();
            if (body != null)
                AddObstaclesInFront(body.Bounds, eye);
        }

        foreach (MeshRenderer renderer in mCameraRaycastRenderers)
            if (!mLastRenderers.Contains(renderer))
                DitherFade(renderer, DitherFadeType.FadeOut);
        foreach (MeshRenderer renderer in mLastRenderers)
            if (!mCameraRaycastRenderers.Contains(renderer))
                DitherFade(renderer, DitherFadeType.FadeIn);
    }

    /// <summary>Fades an obstacle in or out, beginning with its current transparency.</summary>
    public void DitherFade(MeshRenderer? renderer, DitherFadeType type)
    {
        if (renderer == null || !CanFade(renderer))
            return;
        if (mDitherTweens.TryGetValue(renderer, out FadingObstacle fading))
            fading.Tween.Stop();
        else
            fading = MakeTransparent(renderer);

        Material material = fading.Transparent;
        float start = material.GetFloat(mDitherProperty);
        float end = type == DitherFadeType.FadeIn ? OPAQUE : ditherFadeAlpha;
        float seconds = MathF.Abs(end - start) * ditherFadeTime;
        var fade = (MaterialTween)EffectHelper.CreateTween(TweenType.Material)!;
        fade.SetParam(material, PROPERTY, start, end, seconds, EaseType.Linear);
        var sequence = (SequenceTween)EffectHelper.CreateTween(TweenType.Sequence)!;
        sequence.Append(fade);
        if (type == DitherFadeType.FadeIn)
            sequence.AppendOneParamCallback(OnFadedIn, renderer);
        mDitherTweens[renderer] = fading with { Tween = EffectHelper.ExecuteTween(sequence) };
    }

    /// <summary>Makes all obstacles opaque again.</summary>
    public void Clear()
    {
        foreach ((MeshRenderer renderer, FadingObstacle fading) in mDitherTweens)
        {
            fading.Tween.Stop();
            MakeOpaque(renderer, fading);
        }
        mDitherTweens.Clear();
        mCameraRaycastRenderers.Clear();
        mLastRenderers.Clear();
        ResetSilhouette();
        otherTargets = [];
    }

    private void AddObstacles(Vector3 from, Vector3 to)
    {
        Raycast(ObstacleLayers, from, to);
        AddHitObstacles();
    }

    /// <summary>Adds the obstacles within <paramref name="radius"/> metres of a line.</summary>
    private void AddObstaclesNear(Vector3 from, Vector3 to, float radius)
    {
        Physics.CapsuleSweepAll(from, to, radius, default, mHits, layers: ObstacleLayers);
        AddHitObstacles();
    }

    /// <summary>Adds obstacles that fill much of the screen: they are large and rise high above the camera.</summary>
    private void AddLargeObstacles(Vector3 from, Vector3 to)
    {
        Physics.CapsuleSweepAll(from, to, LARGE_SEARCH_RADIUS, direction: default, mHits, layers: ObstacleLayers);
        for (int i = mHits.Count - 1; i >= 0; i--)
        {
            Bounds body = mHits[i].Collider.Bounds;
            Vector3 toObstacle = body.Center - from;
            float distance = new Vector2(toObstacle.X, toObstacle.Z).Length();
            // The further away an obstacle is, the wider it must be to cover a large part of the view.
            bool isHigh = toObstacle.Y + body.Extents.Y >= MIN_LARGE_HEIGHT;
            bool isWide = Math.Min(body.Extents.X, body.Extents.Z) >= MIN_LARGE_WIDTH * distance;
            if (!isHigh || !isWide)
                mHits.RemoveAt(i);
        }
        AddHitObstacles();
    }

    /// <summary>
    /// Adds the obstacles in front of an entity. The searched area is about as wide as the entity, because it may be a
    /// giant.
    /// </summary>
    private void AddObstaclesInFront(Bounds body, Vector3 eye)
    {
        float radius = body.Extents.X;
        Vector3 front = body.Center + 2 * radius * Vectors.NormalizeOrZero(eye - body.Center);
        Vector3 middle = Vector3.Lerp(eye, front, 0.5f);
        AddObstaclesNear(eye, middle, radius / 2);
        AddObstaclesNear(middle, front, radius);
    }

    /// <summary>Stores all colliders between two positions in <see cref="mHits"/>.</summary>
    private void Raycast(int layers, Vector3 from, Vector3 to)
    {
        float distance = Vector3.Distance(from, to);
        mHits.Clear();
        if (distance > 0)
            Physics.RaycastAll(new Ray(from, (to - from) / distance), mHits, distance, layers);
    }

    private void AddHitObstacles()
    {
        foreach (RayHit hit in mHits)
            if (hit.Collider.SceneObject.GetComponent<MeshRenderer>() != null)
                AddWholeObstacle(hit.Collider.Transform);
    }

    /// <summary>
    /// Adds a renderer with all renderers above and below it in the hierarchy, because they belong to the same object.
    /// </summary>
    private void AddWholeObstacle(Transform part)
    {
        while (part.Parent != null && part.Parent.SceneObject.GetComponent<MeshRenderer>() != null)
            part = part.Parent;
        mRenderers.Clear();
        part.SceneObject.GetInChildren(mRenderers);
        foreach (MeshRenderer renderer in mRenderers)
            if (CanFade(renderer) && !mCameraRaycastRenderers.Contains(renderer))
                mCameraRaycastRenderers.Add(renderer);
    }

    /// <summary>True if an obstacle is transparent at the moment.</summary>
    public static bool IsTransparent(Collider wall)
    {
        MeshRenderer? renderer = wall.SceneObject.GetComponent<MeshRenderer>();
        return renderer != null && CanFade(renderer) && renderer.SharedMaterial!.HasKeyword(KEYWORD);
    }

    private static bool CanFade(MeshRenderer renderer)
    {
        Material? material = renderer.SharedMaterial;
        return material != null && material.Has(mDitherProperty);
    }

    private static FadingObstacle MakeTransparent(MeshRenderer renderer)
    {
        Material original = renderer.SharedMaterial!;
        // Material returns a copy that only this renderer uses, unless the renderer already has its own material.
        Material transparent = renderer.Material!;
        int queue = transparent.Queue;
        transparent.SetKeyword(KEYWORD, true);
        transparent.Set("_Blend", 1);
        transparent.Queue = TRANSPARENT_QUEUE;
        return new(Tween: default, original, transparent, queue);
    }

    private void OnFadedIn(object?[] args)
    {
        if (args[0] is MeshRenderer renderer && mDitherTweens.Remove(renderer, out FadingObstacle fading))
            MakeOpaque(renderer, fading);
    }

    /// <summary>
    /// Restores the original material. Objects are only drawn together if they share a material, so drawing a forest
    /// would otherwise become slower with each obstacle that has been transparent.
    /// </summary>
    private static void MakeOpaque(MeshRenderer renderer, in FadingObstacle fading)
    {
        Material transparent = fading.Transparent;
        if (!ReferenceEquals(fading.Original, transparent))
        {
            if (renderer != null && renderer.SharedMaterial == transparent)
                renderer.SharedMaterial = fading.Original;
            EngineObject.Destroy(transparent);
            return;
        }
        // The renderer has had its own material from the beginning, so reset that one.
        transparent.SetKeyword(KEYWORD, false);
        transparent.Set(mDitherProperty, OPAQUE);
        transparent.Set("_Blend", 0);
        transparent.Queue = fading.Queue;
    }
}
