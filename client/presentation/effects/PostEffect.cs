using Engine;

namespace Kestrun.Effect;

/// <summary>The base of what changes a camera's picture after it was drawn.</summary>
public class PostEffect : Behaviour
{
    public string ShaderPath = "";
}
