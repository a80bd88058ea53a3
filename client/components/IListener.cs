namespace Kestrun.Com;

/// <summary>The events that an entity or effect and its components exchange.</summary>
public interface IListener : IComponent
{
    /// <summary>
    /// Creates an object with which the owner listens to these events. It can end all subscriptions together.
    /// </summary>
    Listeners<ComEvent> CreateListeners();

    // An event is received by the handlers with the same parameter types, immediately and in the order of their
    // registration. What a handler returns is ignored.

    void Post(ComEvent eventId, long a1);
    void Post(ComEvent eventId, long a1, int a2);
    void Post(ComEvent eventId, long a1, bool a2);
    void Post(ComEvent eventId, int a1, long a2, int a3);
    void Post(ComEvent eventId, long a1, long a2, int a3, int a4);
    void Post(ComEvent eventId, string a1);
    void Post(ComEvent eventId, object?[] args);
}
