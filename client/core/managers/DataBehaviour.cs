using Engine;

namespace Kestrun;

/// <summary>Says which entity an object of the scene belongs to.</summary>
public sealed class DataBehaviour : Behaviour
{
    public long id;
}
