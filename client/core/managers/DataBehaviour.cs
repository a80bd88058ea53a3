using Engine;

namespace Kestrun;

/// <summary>Stores the ID of the entity that a scene object belongs to.</summary>
public sealed class DataBehaviour : Behaviour
{
    public long id;
}
