namespace Kestrun.Com;

/// <summary>The model of an effect. It is placed relative to its parent.</summary>
public interface IEffectModel : IModel
{
    [Given] void SetBindRole(bool isBind);
}
