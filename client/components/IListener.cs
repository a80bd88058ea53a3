namespace Kestrun.Com;

/// <summary>Through it the owner and its components hear of one another.</summary>
public interface IListener : IComponent
{
    /// <summary>For the owner, which hears of its components from its beginning to its end.</summary>
    Listeners<ComEvent> NewListeners();

    // Only handlers of the same shape hear of it, at once, in the order in which they came.

    void Post(ComEvent eventId, long a1);
    void Post(ComEvent eventId, long a1, int a2);
    void Post(ComEvent eventId, long a1, bool a2);
    void Post(ComEvent eventId, int a1, long a2, int a3);
    void Post(ComEvent eventId, long a1, long a2, int a3, int a4);
    void Post(ComEvent eventId, string a1);
    void Post(ComEvent eventId, object?[] args);
}
