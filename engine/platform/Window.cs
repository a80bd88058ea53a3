using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Raylib_cs;

namespace Engine;

/// <summary>The native window and its OpenGL context. Both can only be used on the thread that opened them.</summary>
internal static unsafe class Window
{
    private const string ICON_FILE = "icon.png";
    /// <summary>The number of icons. The largest one has 256 pixels, and each further one is half as large.</summary>
    private const int ICON_SIZES = 5;
    /// <summary>The smallest width and height, in pixels, to which the player can resize the window.</summary>
    private const int MIN_SIZE = 320;

    /// <summary>
    /// The window library's errors after which no window can open: OpenGL is missing or too old, or there is no
    /// suitable pixel format.
    /// </summary>
    private static readonly string[] mFatalErrors = ["GLFW: Error: 65542", "GLFW: Error: 65543", "GLFW: Error: 65545"];

    /// <summary>
    /// The new value of <see cref="IsFullScreen"/>, until it has been passed on to the system; null if there is none.
    /// </summary>
    private static bool? mRequestedFullScreen;
    private static bool mIsResizable;
    /// <summary>
    /// The window's title. The window library keeps no copy and reads it again when another window opens, so it must
    /// stay in memory.
    /// </summary>
    private static byte[] mTitle = [];

    public static bool IsOpen { get; private set; }

    /// <summary>
    /// True if the window covers its whole monitor. On X11 the window manager changes this if it can, because it knows
    /// the monitors best and has its own keys for full screen. Otherwise the window library does it.
    /// </summary>
    public static bool IsFullScreen
    {
        get
        {
            if (mRequestedFullScreen is { } requested)
                return requested;
            if (!IsOpen)
                return false;
            return X11WindowManager.SupportsFullScreen ? X11WindowManager.IsFullScreen : CoversMonitor;
        }
        set
        {
            if (IsOpen)
                mRequestedFullScreen = value;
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
            WindowPlace[] monitors = [.. Enumerable.Range(0, Raylib.GetMonitorCount()).Select(GetMonitor)];
            bool isLargerThanAllMonitors =
                !Array.Exists(monitors, monitor => monitor.Width >= value.Width && monitor.Height >= value.Height);
            if (isLargerThanAllMonitors)
                return;
            Resize(value.Width, value.Height);
            if (Array.Exists(monitors, monitor => monitor.Contains(value)))
                Raylib.SetWindowPosition(value.Left, value.Top);
        }
    }

    /// <summary>Enlarges the window by the system's display scale. macOS does this by itself.</summary>
    public static void EnlargeByDisplayScale()
    {
        if (!IsOpen || OperatingSystem.IsMacOS())
            return;
        WindowPlace monitor = GetMonitor(Raylib.GetCurrentMonitor());
        WindowPlace enlarged = monitor.GetCentredPlace(Screen.Width, Screen.Height, Raylib.GetWindowScaleDPI().Y);
        if (enlarged.Width != Screen.Width)
            Place = enlarged;
    }

    private static WindowPlace GetMonitor(int number)
    {
        Vector2 corner = Raylib.GetMonitorPosition(number);
        return new((int)corner.X, (int)corner.Y, Raylib.GetMonitorWidth(number), Raylib.GetMonitorHeight(number));
    }

    /// <summary>
    /// True if the window is minimised, so that the player can't see the game. Losing the focus doesn't count.
    /// </summary>
    public static bool IsMinimised => IsOpen && Raylib.IsWindowMinimized();

    public static float Density
    {
        get
        {
            const float MILLIMETRES_PER_INCH = 25.4f;
            if (!IsOpen)
                return 0;
            int monitor = Raylib.GetCurrentMonitor();
            int millimetres = Raylib.GetMonitorPhysicalWidth(monitor);
            return millimetres > 0 ? Raylib.GetMonitorWidth(monitor) * MILLIMETRES_PER_INCH / millimetres : 0;
        }
    }

    /// <exception cref="InvalidOperationException">There is no display, or it doesn't support OpenGL 3.3.</exception>
    public static void Open(HostOptions options)
    {
        if (IsOpen)
            throw new InvalidOperationException("the window is already open");

        if (X11Display.FindFault() is { } fault)
            throw new InvalidOperationException($"the window can't be opened: {fault}");

        NativeMemory.LimitCachedMemory();
        Raylib.SetTraceLogLevel(TraceLogLevel.Warning);
        Raylib.SetTraceLogCallback(&OnNativeLog);

        // With an empty title, the window would get the title of the previous one.
        byte[] title = GL.ToCString(options.Title.Length > 0 ? options.Title : " ");
        mTitle = GC.AllocateUninitializedArray<byte>(title.Length, pinned: true);
        title.CopyTo(mTitle, 0);
        Raylib.InitWindow(options.Width, options.Height, (sbyte*)Marshal.UnsafeAddrOfPinnedArrayElement(mTitle, 0));
        if (!Raylib.IsWindowReady())
            throw new InvalidOperationException("the window can't be opened: it needs a display with OpenGL 3.3");

        Raylib.SetExitKey(KeyboardKey.Null);
        SetIcon(Path.Combine(App.PackagePath, ICON_FILE));
        IsOpen = true;
        // Otherwise the window library, and with it the game, would stop while the window is minimised.
        Raylib.SetWindowState(ConfigFlags.AlwaysRunWindow);
        mRequestedFullScreen = null;
        mIsResizable = options.IsResizable;
        if (mIsResizable)
        {
            Raylib.SetWindowState(ConfigFlags.ResizableWindow);
            Raylib.SetWindowMinSize(MIN_SIZE, MIN_SIZE);
        }
        WindowsInputRecorder.Start();
        DeviceInput.Start();
    }

    /// <summary>
    /// Sets the icon in all sizes that title bars and task bars need. macOS uses the program's own icon.
    /// </summary>
    private static void SetIcon(string file)
    {
        if (OperatingSystem.IsMacOS() || !File.Exists(file))
            return;
        // Read the file here, because on Windows the window library can't open paths with letters outside the system's
        // code page.
        Raylib_cs.Image image = Raylib.LoadImageFromMemory(Path.GetExtension(file), File.ReadAllBytes(file));
        if (!Raylib.IsImageValid(image))
            return;
        Raylib.ImageFormat(&image, PixelFormat.UncompressedR8G8B8A8);
        Raylib_cs.Image* icons = stackalloc Raylib_cs.Image[ICON_SIZES];
        for (int i = 0; i < ICON_SIZES; i++)
        {
            icons[i] = Raylib.ImageCopy(image);
            Raylib.ImageResize(&image, Math.Max(1, image.Width / 2), Math.Max(1, image.Height / 2));
        }
        Raylib.SetWindowIcons(icons, ICON_SIZES);
        for (int i = 0; i < ICON_SIZES; i++)
            Raylib.UnloadImage(icons[i]);
        Raylib.UnloadImage(image);
    }

    public static void Close()
    {
        if (!IsOpen)
            return;
        IsOpen = false;
        mRequestedFullScreen = null;
        X11WindowManager.Reset();
        TaskBar.Reset();
        WindowsInputRecorder.Stop();
        Raylib.CloseWindow();
    }

    /// <summary>
    /// Changes the window's size. It is limited first, because the system ends a program that asks for an impossible
    /// size.
    /// </summary>
    public static void Resize(int width, int height)
    {
        (width, height) = RenderTexture.ClampSize(width, height);
        Raylib.SetWindowSize(width, height);
    }

    /// <summary>
    /// Handles the keys that change to full screen and back. Returns true for these keys, so that no other code
    /// receives them.
    /// </summary>
    public static bool TryToggleFullScreen(Key key)
    {
        if (!mIsResizable)
            return false;
        bool isAltEnter = key == Key.Enter && (Input.GetKey(Key.LeftAlt) || Input.GetKey(Key.RightAlt));
        if (key != Key.F11 && !isAltEnter)
            return false;
        IsFullScreen = !IsFullScreen;
        return true;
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

    /// <summary>Processes everything that happened to the window since the last call.</summary>
    public static void Poll()
    {
        if (!IsOpen)
            return;
        RecordedMouseEvents.Clear();
        RecordedKeyReleases.Clear();
        X11InputRecorder.RecordEvents();
        ApplyFullScreen();
        Raylib.PollInputEvents();
        TaskBar.Update();
        UpdateSize();
        if (Raylib.WindowShouldClose())
            App.Quit();
        DeviceInput.Update();
    }

    private static void ApplyFullScreen()
    {
        if (mRequestedFullScreen is not { } isFullScreen)
            return;
        if (X11WindowManager.SupportsFullScreen)
        {
            bool isRequestSent = X11WindowManager.TrySetFullScreen(isFullScreen);
            // Try again in the next frame.
            if (!isRequestSent)
                return;
        }
        else if (isFullScreen != CoversMonitor)
        {
            Raylib.ToggleBorderlessWindowed();
        }
        mRequestedFullScreen = null;
    }

    private static void UpdateSize()
    {
        int width = Raylib.GetScreenWidth();
        int height = Raylib.GetScreenHeight();
        if (width == Screen.Width && height == Screen.Height)
            return;
        Screen.StoreSize(width, height);
        // The window library has changed the OpenGL viewport to the new size, so the remembered state is wrong.
        Gpu.ForgetState();
    }

    /// <summary>
    /// Shows the frame in the window. The host calls this last, so that routines that wait for the end of the frame can
    /// still capture it.
    /// </summary>
    public static void Present()
    {
        if (!IsOpen)
            return;
        Rlgl.DrawRenderBatchActive();
        GpuFences.EndPart();
        Raylib.SwapScreenBuffer();
        Gpu.ForgetState();
    }

    /// <summary>
    /// Shows an error and ends the program. Otherwise the window library would continue without an OpenGL context and
    /// crash.
    /// </summary>
    private static void ExitWithoutOpenGL(string problem)
    {
        string advice = OperatingSystem.IsLinux()
            ? "On Debian and Ubuntu, please install the package libgl1-mesa-dri."
            : "Please install the newest driver of your graphics card.";
        Notice.Show(Console.Error, $"The game can't open its window: the graphics driver has no OpenGL 3.3. {advice}\n{problem}");
        Environment.Exit(1);
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    private static void OnNativeLog(int level, sbyte* text, sbyte* arguments)
    {
        string line = Logging.GetLogMessage((nint)text, (nint)arguments);
        // After these errors, the window library would continue without OpenGL and crash.
        if (!IsOpen && Array.Exists(mFatalErrors, line.Contains))
            ExitWithoutOpenGL(line);
        if (level >= (int)TraceLogLevel.Error)
            Log.Error(line);
        else
            Log.Warning(line);
    }
}
