namespace Kestrun.Com;

/// <summary>A model whose parts, such as the head, can be replaced by worn ones.</summary>
public interface IDressable
{
    /// <param name="part">One of the names in <see cref="Part"/>.</param>
    /// <param name="path">A template with one skinned mesh.</param>
    void ChangePart(string part, string? path);
    /// <summary>Shows the model's own part again.</summary>
    void RevertPart(string part);
}
