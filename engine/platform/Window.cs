using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Raylib_cs;

namespace Engine;

/// <summary>The native window and its OpenGL context, both bound to the thread that opened them.</summary>
internal static unsafe class Window
{
    private const string ICON = "icon.png";
    /// <summary>From 256 pixels down to 16.</summary>
    private const int ICON_SIZES = 5;
    /// <summary>Each side of a window that the player makes smaller.</summary>
    private const int SMALLEST = 320;

    /// <summary>No OpenGL, too old a version of it, no fitting picture format.</summary>
    private static readonly string[] mFatal = ["GLFW: Error: 65542", "GLFW: Error: 65543", "GLFW: Error: 65545"];

    /// <summary>What was asked for and hasn't reached the system yet.</summary>
    private static bool? mWantsFullScreen;
    private static bool mIsResizable;
    /// <summary>The window library keeps no copy, and looks at it again when another window opens.</summary>
    private static byte[] mTitle = [];

    public static bool IsOpen { get; private set; }

    /// <summary>
    /// Window managers do it best, and have keys of their own for it. Without one the window covers the monitor by itself.
    /// </summary>
    public static bool IsFullScreen
    {
        get => mWantsFullScreen ?? (IsOpen && (XManager.KnowsFullScreen ? XManager.IsFullScreen : CoversMonitor));
        set
        {
            if (IsOpen)
                mWantsFullScreen = value;
        }
    }

    private static bool CoversMonitor => Raylib.IsWindowState(ConfigFlags.BorderlessWindowMode);

    public static bool IsMaximised
    {
        get => IsOpen && Raylib.IsWindowMaximized();
        set
        {
            if (!IsOpen || value == IsMaximised)
                return;
            if (value)
                Raylib.MaximizeWindow();
            else
                Raylib.RestoreWindow();
        }
    }

    public static WindowPlace Place
    {
        get
        {
            Vector2 corner = IsOpen ? Raylib.GetWindowPosition() : default;
            return new((int)corner.X, (int)corner.Y, Screen.Width, Screen.Height);
        }
        set
        {
            if (!IsOpen)
                return;
            WindowPlace[] monitors = [.. Enumerable.Range(0, Raylib.GetMonitorCount()).Select(Monitor)];
            if (!Array.Exists(monitors, monitor => monitor.Width >= value.Width && monitor.Height >= value.Height))
                return;
            Resize(value.Width, value.Height);
            if (Array.Exists(monitors, monitor => monitor.Holds(value)))
                Raylib.SetWindowPosition(value.Left, value.Top);
        }
    }

    /// <summary>On macOS the system does it by itself.</summary>
    public static void Enlarge()
    {
        if (!IsOpen || OperatingSystem.IsMacOS())
            return;
        WindowPlace wanted = Monitor(Raylib.GetCurrentMonitor()).Centre(Screen.Width, Screen.Height, Raylib.GetWindowScaleDPI().Y);
        if (wanted.Width != Screen.Width)
            Place = wanted;
    }

    private static WindowPlace Monitor(int number)
    {
        Vector2 corner = Raylib.GetMonitorPosition(number);
        return new((int)corner.X, (int)corner.Y, Raylib.GetMonitorWidth(number), Raylib.GetMonitorHeight(number));
    }

    /// <summary>The window lies in the task bar, and nobody sees the game. Losing the focus doesn't count.</summary>
    public static bool IsMinimized => IsOpen && Raylib.IsWindowMinimized();

    public static float Density
    {
        get
        {
            int monitor = IsOpen ? Raylib.GetCurrentMonitor() : 0;
            int millimetres = IsOpen ? Raylib.GetMonitorPhysicalWidth(monitor) : 0;
            return millimetres > 0 ? Raylib.GetMonitorWidth(monitor) * 25.4f / millimetres : 0;
        }
    }

    /// <exception cref="InvalidOperationException">There is no display, or it has no OpenGL 3.3.</exception>
    public static void Open(HostOptions options)
    {
        if (IsOpen)
            throw new InvalidOperationException("the window is open already");

        if (XDisplay.FindFault() is { } fault)
            throw new InvalidOperationException($"no window can be opened: {fault}");

        NativeMemory.ReturnLargePieces();
        Raylib.SetTraceLogLevel(TraceLogLevel.Warning);
        Raylib.SetTraceLogCallback(&OnNativeLog);
        // Without any it would take that of the window before.
        byte[] title = GL.Text(options.Title.Length > 0 ? options.Title : " ");
        mTitle = GC.AllocateUninitializedArray<byte>(title.Length, pinned: true);
        title.CopyTo(mTitle, 0);
        Raylib.InitWindow(options.Width, options.Height, (sbyte*)Marshal.UnsafeAddrOfPinnedArrayElement(mTitle, 0));
        if (!Raylib.IsWindowReady())
            throw new InvalidOperationException("no window can be opened: is there a display with OpenGL 3.3?");

        Raylib.SetExitKey(KeyboardKey.Null);
        ShowIcon(Path.Combine(App.PackagePath, ICON));
        IsOpen = true;
        // Otherwise the window library waits until the window is seen again, and the game with it.
        Raylib.SetWindowState(ConfigFlags.AlwaysRunWindow);
        mWantsFullScreen = null;
        mIsResizable = options.IsResizable;
        if (mIsResizable)
        {
            Raylib.SetWindowState(ConfigFlags.ResizableWindow);
            Raylib.SetWindowMinSize(SMALLEST, SMALLEST);
        }
        WindowsButtons.Start();
        DeviceInput.Start();
    }

    /// <summary>In the sizes that title bars and task bars ask for; macOS takes the program's own.</summary>
    private static void ShowIcon(string file)
    {
        if (OperatingSystem.IsMacOS() || !File.Exists(file))
            return;
        // By itself the window library opens no file whose path has letters outside the system's code page.
        Raylib_cs.Image picture = Raylib.LoadImageFromMemory(Path.GetExtension(file), File.ReadAllBytes(file));
        if (!Raylib.IsImageValid(picture))
            return;
        Raylib.ImageFormat(&picture, PixelFormat.UncompressedR8G8B8A8);
        Raylib_cs.Image* icons = stackalloc Raylib_cs.Image[ICON_SIZES];
        for (int i = 0; i < ICON_SIZES; i++)
        {
            icons[i] = Raylib.ImageCopy(picture);
            Raylib.ImageResize(&picture, Math.Max(1, picture.Width / 2), Math.Max(1, picture.Height / 2));
        }
        Raylib.SetWindowIcons(icons, ICON_SIZES);
        for (int i = 0; i < ICON_SIZES; i++)
            Raylib.UnloadImage(icons[i]);
        Raylib.UnloadImage(picture);
    }

    public static void Close()
    {
        if (!IsOpen)
            return;
        IsOpen = false;
        mWantsFullScreen = null;
        XManager.Forget();
        TaskBar.Forget();
        WindowsButtons.Stop();
        Raylib.CloseWindow();
    }

    /// <summary>The system ends a program that asks for a size which there can't be.</summary>
    public static void Resize(int width, int height)
    {
        (width, height) = RenderTexture.Possible(width, height);
        Raylib.SetWindowSize(width, height);
    }

    /// <summary>Whether a key is meant for the window. Nobody else hears of it then, so that it does one thing only.</summary>
    public static bool Takes(Key key)
    {
        bool isMeant = mIsResizable && (key == Key.F11
            || key == Key.Enter && (Input.GetKey(Key.LeftAlt) || Input.GetKey(Key.RightAlt)));
        if (isMeant)
            IsFullScreen = !IsFullScreen;
        return isMeant;
    }

    public static void SetVerticalSync(bool on)
    {
        if (!IsOpen)
            return;
        if (on)
            Raylib.SetWindowState(ConfigFlags.VSyncHint);
        else
            Raylib.ClearWindowState(ConfigFlags.VSyncHint);
    }

    /// <summary>Takes what happened to the window since the last frame.</summary>
    public static void Poll()
    {
        if (!IsOpen)
            return;
        MouseSteps.Clear();
        KeySteps.Clear();
        XButtons.Look();
        ChangeFullScreen();
        Raylib.PollInputEvents();
        TaskBar.Follow();
        FollowSize();
        if (Raylib.WindowShouldClose())
            App.Quit();
        DeviceInput.Pump();
    }

    private static void ChangeFullScreen()
    {
        if (mWantsFullScreen is not { } wanted)
            return;
        if (!XManager.KnowsFullScreen)
        {
            if (wanted != CoversMonitor)
                Raylib.ToggleBorderlessWindowed();
        }
        else if (!XManager.TryAsk(wanted))
        {
            return;
        }
        mWantsFullScreen = null;
    }

    private static void FollowSize()
    {
        (int width, int height) = (Raylib.GetScreenWidth(), Raylib.GetScreenHeight());
        if ((width, height) == (Screen.Width, Screen.Height))
            return;
        Screen.TakeSize(width, height);
        // The window library has fitted its own view.
        Gpu.Forget();
    }

    /// <summary>
    /// Shows what was drawn. The host calls it when everything else in the frame is done, so that routines that wait
    /// for the frame's end can still capture the picture.
    /// </summary>
    public static void Present()
    {
        if (!IsOpen)
            return;
        Rlgl.DrawRenderBatchActive();
        GpuFences.EndPart();
        Raylib.SwapScreenBuffer();
        Gpu.Forget();
    }

    /// <summary>The native window goes on without a context, and would take the process with it.</summary>
    private static void GiveUp(string problem)
    {
        string advice = OperatingSystem.IsLinux()
            ? "Debian's drivers are in libgl1-mesa-dri."
            : "Please install the newest driver of your graphics card.";
        Notice.Show(Console.Error, $"The game can't open its window: the graphics driver has no OpenGL 3.3. {advice}\n{problem}");
        Environment.Exit(1);
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    private static void OnNativeLog(int level, sbyte* text, sbyte* arguments)
    {
        string line = Logging.GetLogMessage((nint)text, (nint)arguments);
        if (!IsOpen && Array.Exists(mFatal, line.Contains))
            GiveUp(line);
        if (level >= (int)TraceLogLevel.Error)
            Log.Error(line);
        else
            Log.Warning(line);
    }
}
