namespace Engine;

/// <summary>
/// Vertices that are written by hand and change often: interface, particles, bands. Filling it again allocates nothing
/// once it has grown. Without a window it does nothing.
/// </summary>
internal sealed class DrawBuffer
{
    public void Fill(ReadOnlySpan<UIVertex> vertices, ReadOnlySpan<int> indices) => throw new NotImplementedException();
}
