using Engine;
using Kestrun.Game;

namespace Kestrun.Com;

/// <summary>
/// One part of an entity or an effect: its model, its motions, its sounds. The owner makes it once and keeps it when it
/// goes to the pool itself.
/// </summary>
public interface IComponent
{
    /// <summary>The owner's.</summary>
    long id { get; }
    string name { get; }

    /// <summary>The owner's scene; none for an effect that belongs to nobody.</summary>
    SceneManager? scene { get; set; }

    // The owner says in every frame, before the step, whether it is hidden and whether it is in view.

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

    /// <summary>Through this one it hears and tells from now on.</summary>
    void AddEventListener(IListener? listener);

    /// <summary>The owner has another model object; none changes nothing.</summary>
    void UpdateComponent(SceneObject? obj);

    /// <summary>The owner begins, perhaps not for the first time.</summary>
    void Create();
    void Loop();
    void Destroy();
}
