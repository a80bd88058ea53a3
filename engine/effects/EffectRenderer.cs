namespace Engine;

/// <summary>A renderer whose geometry changes all the time. It is built again for each camera that sees it.</summary>
public abstract class EffectRenderer : Renderer
{
    private static readonly List<EffectRenderer> mActive = [];

    private protected EffectRenderer() => CastShadows = false;

    /// <summary>Advances the effect by one frame, even if the renderer is disabled or not visible.</summary>
    private protected abstract void Advance(float seconds);

    internal override void OnActivated()
    {
        base.OnActivated();
        mActive.Add(this);
    }

    internal override void OnDeactivated()
    {
        base.OnDeactivated();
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
                bool wasDisabled = Guard.HandleFailure(effect, e);
                if (wasDisabled)
                    mActive.RemoveAt(i);
            }
        }
    }
}
