using Engine;
using Kestrun.Game;

namespace Kestrun.Com;

/// <summary>
/// A part of an entity or effect, for example its model, its motions or its sounds. The owner creates its components
/// once and keeps them when it is in the pool.
/// </summary>
public interface IComponent
{
    /// <summary>The ID of the owner.</summary>
    long id { get; }
    string name { get; }

    /// <summary>The scene of the owner, or null for an effect without an owner.</summary>
    SceneManager? scene { get; set; }

    // Before each update of the component, the owner sets whether it is hidden, and whether it is in view.

    bool inHide { get; set; }
    bool inView { get; set; }

    void SetID(long id);

    void AddEvent(ComEvent eventId, OneBoolDelegate<string> handler);
    void AddEvent(ComEvent eventId, OneDelegate<long> handler);
    void AddEvent(ComEvent eventId, TwoDelegate<long, bool> handler);
    void AddEvent(ComEvent eventId, TwoDelegate<long, int> handler);
    void AddEvent(ComEvent eventId, ThreeDelegate<int, long, int> handler);
    void AddEvent(ComEvent eventId, FourDelegate<long, long, int, int> handler);
    void AddEvent(ComEvent eventId, ParamsDelegate handler);

    void RemoveEvent(ComEvent eventId, OneBoolDelegate<string> handler);
    void RemoveEvent(ComEvent eventId, OneDelegate<long> handler);
    void RemoveEvent(ComEvent eventId, TwoDelegate<long, bool> handler);
    void RemoveEvent(ComEvent eventId, TwoDelegate<long, int> handler);
    void RemoveEvent(ComEvent eventId, ThreeDelegate<int, long, int> handler);
    void RemoveEvent(ComEvent eventId, FourDelegate<long, long, int, int> handler);
    void RemoveEvent(ComEvent eventId, ParamsDelegate handler);

    /// <summary>Sets the listener through which the component sends and receives events.</summary>
    void AddEventListener(IListener? listener);

    /// <summary>Called with the owner's new model object. Null is ignored.</summary>
    void UpdateComponent(SceneObject? obj);

    /// <summary>Called when the owner starts. This happens again each time when it comes out of the pool.</summary>
    void Create();
    void Loop();
    void Destroy();
}
