namespace Kestrun;

/// <summary>An entity that asked for an asset by its id.</summary>
public interface IResourceRequester
{
    void LoadComplete(string path);

    /// <returns>Whether it now makes do with something else.</returns>
    bool LoadError(string path);
}
