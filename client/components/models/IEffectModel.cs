namespace Kestrun.Com;

/// <summary>An effect's model: it stands where its parent stands.</summary>
public interface IEffectModel : IModel
{
    [Given] void SetBindRole(bool isBind);
}
