using System.Numerics;
using Engine;

namespace Kestrun;

/// <content>
/// Shows the hero as a flat silhouette behind obstacles that can't become transparent. It only appears when the middle of
/// the body is hidden, because a low wall that hides only the feet doesn't matter.
/// </content>
public sealed partial class SceneMgr
{
    /// <summary>Metres from the hero's feet to the middle of the body.</summary>
    private const float BODY_CENTER_HEIGHT = 1;
    /// <summary>
    /// An entity is a giant if its collider extends more than this many metres to each side. A giant's arms reach out
    /// of the collider, so a giant hides the hero if the collider is within the same distance from the line of sight.
    /// </summary>
    private const float GIANT_RADIUS = 1.1f;
    /// <summary>Seconds in which the silhouette fades in or out.</summary>
    private const float SILHOUETTE_FADE_TIME = 0.15f;
    private const string VISIBILITY_PROPERTY = "_HeroSeen";

    /// <summary>
    /// 0 if an obstacle hides the hero, 1 if the hero is visible, and values between them while the silhouette fades.
    /// </summary>
    public float HeroVisibility { get; private set; }

    private static int SilhouetteLayers => ObstacleLayers | Layers.Mask("GroundNormal", "Entity");

    private void UpdateSilhouette(Vector3 eye, Vector3 heroPosition)
    {
        Vector3 bodyCenter = heroPosition + BODY_CENTER_HEIGHT * Vector3.UnitY;
        // Ignore the last metre before the hero: the hero's own body and mount, and obstacles that the hero only leans
        // against.
        bodyCenter += HERO_CLEARANCE * Vectors.NormalizeOrZero(eye - bodyCenter);
        // Test walls in both directions, because their meshes may have only one side. The ground has one side too, but it
        // doesn't hide the hero from a camera below it.
        bool isHidden = IsBehindSolidObstacle(SilhouetteLayers, eye, bodyCenter)
            || IsBehindSolidObstacle(ObstacleLayers, bodyCenter, eye)
            || IsBehindGiant(eye, bodyCenter);
        float visibility = Math.Clamp(HeroVisibility + (isHidden ? -1 : 1) * Time.Delta / SILHOUETTE_FADE_TIME, 0, 1);
        if (visibility != HeroVisibility)
            SetHeroVisibility(visibility);
    }

    /// <summary>
    /// Restores the initial value. The next scene therefore begins with the silhouette, which fades out if the hero is
    /// visible.
    /// </summary>
    private void ResetSilhouette() => SetHeroVisibility(0);

    private void SetHeroVisibility(float visibility)
    {
        HeroVisibility = visibility;
        Graphics.SetGlobal(VISIBILITY_PROPERTY, visibility);
    }

    private bool IsBehindSolidObstacle(int layers, Vector3 from, Vector3 to)
    {
        Raycast(layers, from, to);
        bool isBehind = false;
        foreach (RayHit hit in mHits)
        {
            // Ignore triggers, because they are invisible. An example is the area that an attack hits.
            if (hit.Collider.IsTrigger)
                continue;
            // Ignore obstacles that can fade, because they become transparent instead.
            MeshRenderer? renderer = hit.Collider.SceneObject.GetComponent<MeshRenderer>();
            if (renderer == null || !CanFade(renderer))
                isBehind = true;
        }
        return isBehind;
    }

    private bool IsBehindGiant(Vector3 eye, Vector3 bodyCenter)
    {
        Physics.CapsuleSweepAll(eye, bodyCenter, GIANT_RADIUS, default, mHits, layers: Layers.Mask("Entity"));
        bool isBehind = false;
        foreach (RayHit hit in mHits)
            if (!hit.Collider.IsTrigger && hit.Collider.Bounds.Extents.X > GIANT_RADIUS)
                isBehind = true;
        return isBehind;
    }
}
