using Engine;

namespace Kestrun.Packer;

/// <summary>A problem in the content: the file, the place in it, and a description.</summary>
public sealed record PackProblem(string File, string Place, string Text)
{
    public override string ToString() => AssetException.Describe(File, Place, Text);
}
