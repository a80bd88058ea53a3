namespace Engine;

/// <summary>The native window and its OpenGL context, both bound to the thread that opened them.</summary>
internal static class Window
{
    public static bool IsOpen => throw new NotImplementedException();
    public static void Open(HostOptions options) => throw new NotImplementedException();
    public static void Close() => throw new NotImplementedException();
}
