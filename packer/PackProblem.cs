using Engine;

namespace Kestrun.Packer;

/// <summary>Why the content can't be packed: the file, the place in it, and what is wrong there.</summary>
public sealed record PackProblem(string File, string Place, string Text)
{
    public override string ToString() => AssetException.Describe(File, Place, Text);
}
