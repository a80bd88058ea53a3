using System.Numerics;
using Engine;

namespace Kestrun;

/// <content>
/// Behind what doesn't turn glassy the hero shows as if cut out of paper, but only once his heart is hidden: whoever sees him above
/// a low wall needs no picture of his boots.
/// </content>
public sealed partial class SceneMgr
{
    /// <summary>So many metres above the ground he has his heart.</summary>
    private const float HEART = 1;
    /// <summary>Who is broader than so many metres to each side has arms that reach as far out of his collider.</summary>
    private const float GIANT = 1.1f;
    /// <summary>Seconds in which the figure comes or goes.</summary>
    private const float COMING = 0.15f;
    private const string SEEN = "_HeroSeen";

    /// <summary>From 0 where something hides him to 1 where he is seen.</summary>
    public float HeroSeen { get; private set; }

    private static int Solids => Walls | Layers.Mask("GroundNormal", "Entity");

    private void UpdateSilhouette(Vector3 eye, Vector3 place)
    {
        Vector3 heart = place + HEART * Vector3.UnitY;
        // Past himself, his horse, and what he only leans against.
        heart += BEFORE * Vectors.Unit(eye - heart);
        // Walls may have only one side. The ground has one, too, but whoever looks at it from below sees through it.
        bool isHidden = IsBehind(Solids, eye, heart) || IsBehind(Walls, heart, eye) || IsBehindArms(eye, heart);
        float seen = Math.Clamp(HeroSeen + (isHidden ? -1 : 1) * Time.Delta / COMING, 0, 1);
        if (seen != HeroSeen)
            Graphics.SetGlobal(SEEN, HeroSeen = seen);
    }

    private void ForgetSilhouette() => Graphics.SetGlobal(SEEN, HeroSeen = 0);

    private bool IsBehind(int layers, Vector3 from, Vector3 to)
    {
        LookFor(layers, from, to);
        bool isBehind = false;
        foreach (RayHit hit in mHits)
        {
            // What a fighter strikes with hides nobody.
            if (hit.Collider.IsTrigger)
                continue;
            // What can fade does so where it hides him.
            MeshRenderer? renderer = hit.Collider.SceneObject.GetComponent<MeshRenderer>();
            isBehind |= renderer == null || !CanFade(renderer);
        }
        return isBehind;
    }

    private bool IsBehindArms(Vector3 eye, Vector3 heart)
    {
        Physics.CapsuleSweepAll(eye, heart, GIANT, default, mHits, layers: Layers.Mask("Entity"));
        bool isBehind = false;
        foreach (RayHit hit in mHits)
            isBehind |= !hit.Collider.IsTrigger && hit.Collider.Bounds.Extents.X > GIANT;
        return isBehind;
    }
}
