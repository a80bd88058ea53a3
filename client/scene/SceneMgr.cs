using System.Numerics;
using Engine;
using Kestrun.Entity;
using Kestrun.Game;

namespace Kestrun;

/// <summary>
/// Keeps the hero in sight, and others who matter: what stands between them and the camera turns glassy, and solid again when it
/// doesn't any more; always with all that hangs on it. Beings stay: he shows through them as if cut out of paper.
/// </summary>
public sealed partial class SceneMgr(SceneManager scene) : BaseMgr(scene, nameof(SceneMgr))
{
    /// <summary>Seconds for the way from solid to invisible.</summary>
    private const float ditherFadeTime = 0.5f;
    private const float ditherFadeAlpha = 0.35f;
    private const float SOLID = 1;
    /// <summary>What stands so near to the camera, in metres, fills its picture, though it be beside the hero.</summary>
    private const float BESIDE = 1.4f;
    /// <summary>
    /// So does what is so wide to each side for each metre that it is away, and stands before him or beside him: a larch eight metres away,
    /// under whose needles the camera looks.
    /// </summary>
    private const float LARGE = 0.3f;
    /// <summary>Metres from the line to him within which all such things stand, and the part of it that lies before him.</summary>
    private const float REACH = 6, FIRST = 0.8f;
    /// <summary>What he only leans against stays.</summary>
    private const float BEFORE = 1;
    /// <summary>Metres above his feet to the top of his head.</summary>
    private const float HEAD = 1.7f;
    /// <summary>Metres above the eye to which whatever hides much of the picture rises.</summary>
    private const float HIGH = 2;
    private const string KEYWORD = "DITHER";
    private const string PROPERTY = "_Dither";

    /// <summary>What fades is drawn after all that shows behind it.</summary>
    private const int GLASSY_QUEUE = 3000;

    private static readonly int mProperty = Shader.PropertyId(PROPERTY);

    private readonly SceneManager mScene = scene;
    /// <summary>Those that aren't solid.</summary>
    private readonly Dictionary<MeshRenderer, Fading> mDitherTweens = [];
    private readonly List<RayHit> mHits = [];
    private readonly List<MeshRenderer> mParts = [];
    /// <summary>Those in the way.</summary>
    private List<MeshRenderer> mCameraRaycastRenderers = [];
    private List<MeshRenderer> mLastRenderers = [];

    public enum DitherFadeType { FadeIn = 0, FadeOut = 1 }

    /// <param name="Solid">What it shares with others, as long as it has no material of its own.</param>
    /// <param name="Queue">In which it is solid.</param>
    private readonly record struct Fading(TweenHandle Tween, Material Solid, Material Glassy, int Queue);

    /// <summary>Who are kept in sight besides the hero.</summary>
    public long[] others { get; set; } = [];

    private static int Walls => Layers.Mask("Default", "ModelNormal");

    // Not in OnUninit: while a lost connection is taken up again, the player looks at the place as it was.
    public override void OnBefore() => Clear();
    public override void OnLoop() => UpdateCameraRaycast();
    public override void OnAfter() => Clear();

    public void UpdateCameraRaycast()
    {
        Camera? camera = GlobalContext.mainCamera;
        if (camera == null || mScene.GetHeroData() is not { } hero)
            return;
        UpdateSilhouette(camera.Transform.Position, hero.coreData.position);
        (mLastRenderers, mCameraRaycastRenderers) = (mCameraRaycastRenderers, mLastRenderers);
        mCameraRaycastRenderers.Clear();
        Vector3 eye = camera.Transform.Position, place = hero.coreData.position;
        place += BEFORE * Vectors.Unit(eye - place);
        // Both ways, for walls may have only one side.
        Find(eye, place);
        Find(place, eye);
        // Branches that hide his head may leave his feet free.
        Find(eye, place + HEAD * Vector3.UnitY);
        FindBeside(eye, Vector3.Lerp(eye, place, 0.5f), BESIDE);
        FindLarge(eye, Vector3.Lerp(eye, place, FIRST));
        foreach (long other in others)
        {
            Collider? body = mScene.GetObjectById<BaseEntity>(other)?.transform.OrNull()?.GetComponent<Collider>();
            if (body != null)
                FindBefore(body.Bounds, eye);
        }
        foreach (MeshRenderer renderer in mCameraRaycastRenderers)
            if (!mLastRenderers.Contains(renderer))
                DitherFade(renderer, DitherFadeType.FadeOut);
        foreach (MeshRenderer renderer in mLastRenderers)
            if (!mCameraRaycastRenderers.Contains(renderer))
                DitherFade(renderer, DitherFadeType.FadeIn);
    }

    /// <summary>From wherever the last fade has come.</summary>
    public void DitherFade(MeshRenderer? renderer, DitherFadeType type)
    {
        if (renderer == null || !CanFade(renderer))
            return;
        if (mDitherTweens.TryGetValue(renderer, out Fading fading))
            fading.Tween.Stop();
        else
            fading = BecomeGlassy(renderer);
        Material material = fading.Glassy;
        float start = material.GetFloat(mProperty), end = type == DitherFadeType.FadeIn ? SOLID : ditherFadeAlpha;

        var fade = (MaterialTween)EffectHelper.CreateTween(TweenType.Material)!;
        fade.SetParam(material, PROPERTY, start, end, MathF.Abs(end - start) * ditherFadeTime, EaseType.Linear);
        var sequence = (SequenceTween)EffectHelper.CreateTween(TweenType.Sequence)!;
        sequence.Append(fade);
        if (type == DitherFadeType.FadeIn)
            sequence.AppendOneParamCallback(OnSolid, renderer);
        mDitherTweens[renderer] = fading with { Tween = EffectHelper.ExecuteTween(sequence) };
    }

    /// <summary>Whatever outlives this is solid again.</summary>
    public void Clear()
    {
        foreach ((MeshRenderer renderer, Fading fading) in mDitherTweens)
        {
            fading.Tween.Stop();
            BecomeSolid(renderer, fading);
        }
        mDitherTweens.Clear();
        mCameraRaycastRenderers.Clear();
        mLastRenderers.Clear();
        ForgetSilhouette();
        others = [];
    }

    private void Find(Vector3 from, Vector3 to)
    {
        LookFor(Walls, from, to);
        TakeHits();
    }

    /// <summary>Also what stands so many metres beside the line.</summary>
    private void FindBeside(Vector3 from, Vector3 to, float radius)
    {
        Physics.CapsuleSweepAll(from, to, radius, default, mHits, layers: Walls);
        TakeHits();
    }

    /// <summary>Also what would take up much of the picture, as it rises high before the eye. One looks over all else.</summary>
    private void FindLarge(Vector3 from, Vector3 to)
    {
        Physics.CapsuleSweepAll(from, to, REACH, default, mHits, layers: Walls);
        for (int i = mHits.Count - 1; i >= 0; i--)
        {
            Bounds body = mHits[i].Collider.Bounds;
            Vector3 way = body.Center - from;
            if (way.Y + body.Extents.Y < HIGH || Math.Min(body.Extents.X, body.Extents.Z) < LARGE * new Vector2(way.X, way.Z).Length())
                mHits.RemoveAt(i);
        }
        TakeHits();
    }

    /// <summary>He may be a giant: what hides more than his edges goes.</summary>
    private void FindBefore(Bounds body, Vector3 eye)
    {
        float radius = body.Extents.X;
        Vector3 front = body.Center + 2 * radius * Vectors.Unit(eye - body.Center), middle = Vector3.Lerp(eye, front, 0.5f);
        FindBeside(eye, middle, radius / 2);
        FindBeside(middle, front, radius);
    }

    /// <summary>What stands between two places becomes the hits.</summary>
    private void LookFor(int layers, Vector3 from, Vector3 to)
    {
        float distance = Vector3.Distance(from, to);
        mHits.Clear();
        if (distance > 0)
            Physics.RaycastAll(new Ray(from, (to - from) / distance), mHits, distance, layers);
    }

    private void TakeHits()
    {
        foreach (RayHit hit in mHits)
            if (hit.Collider.SceneObject.GetComponent<MeshRenderer>() != null)
                TakeWhole(hit.Collider.Transform);
    }

    /// <summary>What hangs on something belongs to it.</summary>
    private void TakeWhole(Transform part)
    {
        while (part.Parent != null && part.Parent.SceneObject.GetComponent<MeshRenderer>() != null)
            part = part.Parent;
        mParts.Clear();
        part.SceneObject.GetInChildren(mParts);
        foreach (MeshRenderer renderer in mParts)
            if (CanFade(renderer) && !mCameraRaycastRenderers.Contains(renderer))
                mCameraRaycastRenderers.Add(renderer);
    }

    /// <summary>Whether one looks through it just now.</summary>
    public static bool IsGlassy(Collider wall)
    {
        MeshRenderer? renderer = wall.SceneObject.GetComponent<MeshRenderer>();
        return renderer != null && CanFade(renderer) && renderer.SharedMaterial!.HasKeyword(KEYWORD);
    }

    private static bool CanFade(MeshRenderer renderer)
    {
        Material? material = renderer.SharedMaterial;
        return material != null && material.Has(mProperty);
    }

    private static Fading BecomeGlassy(MeshRenderer renderer)
    {
        Material solid = renderer.SharedMaterial!, glassy = renderer.Material!;
        int queue = glassy.Queue;
        glassy.SetKeyword(KEYWORD, true);
        glassy.Set("_Blend", 1);
        glassy.Queue = GLASSY_QUEUE;
        return new(default, solid, glassy, queue);
    }

    private void OnSolid(object?[] args)
    {
        if (args[0] is MeshRenderer renderer && mDitherTweens.Remove(renderer, out Fading fading))
            BecomeSolid(renderer, fading);
    }

    /// <summary>Alike things are drawn together only as long as they share a material: a wood would cost more with each step.</summary>
    private static void BecomeSolid(MeshRenderer renderer, in Fading fading)
    {
        (_, Material solid, Material glassy, int queue) = fading;
        if (!ReferenceEquals(solid, glassy))
        {
            if (renderer != null && renderer.SharedMaterial == glassy)
                renderer.SharedMaterial = solid;
            EngineObject.Destroy(glassy);
            return;
        }
        glassy.SetKeyword(KEYWORD, false);
        glassy.Set(mProperty, SOLID);
        glassy.Set("_Blend", 0);
        glassy.Queue = queue;
    }
}
