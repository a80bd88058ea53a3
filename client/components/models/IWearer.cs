namespace Kestrun.Com;

/// <summary>A figure that has parts of its own, and can wear others in their place.</summary>
public interface IWearer
{
    /// <param name="part">One of the names in <see cref="Part"/>.</param>
    /// <param name="path">A template with one skinned mesh.</param>
    void ChangePart(string part, string? path);
    /// <summary>Back to what the figure itself has there.</summary>
    void RevertPart(string part);
}
