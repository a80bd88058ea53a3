/*
 * Collects the particle systems and animation players below a newly created model object, starts
 * them, and keeps them in two lists so that the same ones are stopped before the object is
 * destroyed.
 */
using Engine;

namespace Kestrun.Com;

/// <summary>The model of a bullet. Its particles and animations play while it is flying.</summary>
public sealed class BulletModel : KxModel
{
    private readonly List<ParticleSystem> mParticles = [];
    private readonly List<AnimationPlayer> mPlayers = [];

    protected override void AfterCreateObject()
    {
        mOriginObject!.GetInChildren(mParticles);
        mOriginObject.GetInChildren(mPlayers);
        // The list also holds nested systems, so each is started without its children.
        foreach (ParticleSystem particles in mParticles)
            particles.PlayEffect(withChildren: false);
        foreach (AnimationPlayer player in mPlayers)
            player.PlayClip();
        SendEvent(ComEvent.MODEL_RENDER_EVENT, 0);
    }

    protected override void BeforeDestroyObject()
    {
        // Entries can be null here if their components were destroyed earlier.
        foreach (ParticleSystem particles in mParticles)
            if (particles != null)
                particles.StopEffect(withChildren: false);
        foreach (AnimationPlayer player in mPlayers)
            if (player != null)
                player.StopClips();
        mParticles.Clear();
        mPlayers.Clear();
    }
}
