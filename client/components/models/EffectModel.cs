namespace Kestrun.Com;

/// <summary>The model of an effect: placed in its parent, without shadow and bones.</summary>
public class EffectModel : KxModel, IEffectModel
{
    public virtual void SetBindRole(bool isBind) => throw new NotImplementedException();
}
