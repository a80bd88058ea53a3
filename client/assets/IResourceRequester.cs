namespace Kestrun;

/// <summary>An entity that has requested an asset, and receives the result.</summary>
public interface IResourceRequester
{
    void LoadComplete(string path);

    /// <summary>Handles the error that an asset couldn't be loaded.</summary>
    /// <returns>True if the entity uses a substitute for the missing asset.</returns>
    bool LoadError(string path);
}
