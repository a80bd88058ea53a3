namespace Engine;

/// <summary>A renderer whose shape changes all the time, and is made anew for each camera that sees it.</summary>
public abstract class EffectRenderer : Renderer
{
    private static readonly List<EffectRenderer> mActive = [];

    private protected EffectRenderer() => CastShadows = false;

    /// <summary>Lives on for a frame, also while it is switched off and nobody sees it.</summary>
    private protected abstract void Advance(float seconds);

    internal override void Activated()
    {
        base.Activated();
        mActive.Add(this);
    }

    internal override void Deactivated()
    {
        base.Deactivated();
        mActive.Remove(this);
    }

    internal static void AdvanceAll()
    {
        float seconds = Time.Delta;
        for (int i = mActive.Count - 1; i >= 0; i--)
        {
            EffectRenderer effect = mActive[i];
            try
            {
                effect.Advance(seconds);
            }
            catch (Exception e)
            {
                if (Guard.Blame(effect, e))
                    mActive.RemoveAt(i);
            }
        }
    }
}
