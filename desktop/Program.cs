using System.Runtime.InteropServices;
using Engine;
using Kestrun.Game;

namespace Kestrun.Desktop;

internal static class Program
{
    private static int Main(string[] args)
    {
        try
        {
            return Run(args);
        }
        // A virus scanner may have removed files of the game. Without this message the game would end without any sign.
        catch (Exception e) when (e.GetBaseException() is DllNotFoundException or FileNotFoundException)
        {
            Notice.Show(Console.Error,
                $"Files of the game are missing or damaged. Please install the game again.\n{e.GetBaseException().Message.Split('\n')[0]}");
            return 1;
        }
    }

    private static int Run(string[] args)
    {
        Options options;
        try
        {
            options = Options.Parse(args).WithDefaultServers(AppContext.BaseDirectory);
        }
        catch (FormatException e)
        {
            Notice.Show(Console.Error, $"{e.Message}\n{Options.Help}");
            return 2;
        }

        if (options.WantsHelp)
        {
            Notice.Show(Console.Out, Options.Help);
            return 0;
        }

        // A missing library is normally reported in the game's window. If no window can open, the terminal is the only
        // place for it.
        if (X11Display.MissingPackages.Any() && SystemLibraries.FindProblem() is { } problem)
        {
            Notice.Show(Console.Error, problem);
            return 1;
        }

        Apply(options);
        Task<LocalServers.RunningServers?>? servers = null;
        if (options.ServerCommand.Length > 0)
            servers = LocalServers.StartAsync(options.ServerCommand);
        try
        {
            using var host = new Host(new HostOptions
            {
                Title = App.Name,
                Window = true,
                IsResizable = true,
                Width = options.Width,
                Height = options.Height,
                DataPath = options.DataPath,
                PackagePath = options.PackagePath,
                SlowFrameMilliseconds = options.SlowFrameMilliseconds,
            });
            // With "--size" the window has the given size. Otherwise restore its size and position from the last game.
            if (!options.HasSize)
                WindowStateSaver.RestoreAndWatch();
            using PosixSignalRegistration interrupt = PosixSignalRegistration.Create(PosixSignal.SIGINT, OnStopSignal);
            // The system sends this signal when the terminal is closed.
            using PosixSignalRegistration hangUp = PosixSignalRegistration.Create(PosixSignal.SIGHUP, OnStopSignal);
            using PosixSignalRegistration terminate = PosixSignalRegistration.Create(PosixSignal.SIGTERM, OnStopSignal);
            if (servers is not null)
                LocalServers.KeepRunning(servers, options.ServerCommand);
            bool isSceneOpen = FirstScene.Open(options.Scene);
            if (!isSceneOpen)
            {
                Notice.Show(Console.Error, $"Files in {App.PackagePath} are missing or damaged. Please install the game again.");
                return 1;
            }
            if (options.CapturePath is not null)
                ScreenshotSeries.Start(options.CapturePath);
            host.Run();
            if (!options.HasSize)
                WindowStateSaver.Save();
            return 0;
        }
        catch (InvalidOperationException e)
        {
            Notice.Show(Console.Error, e.Message);
            return 1;
        }
    }

    /// <summary>Copies the options to the client's global settings.</summary>
    internal static void Apply(Options options)
    {
        GlobalConstant.IS_NETWORK = !options.IsOffline;
        GlobalConstant.START_CASE = options.TestCase;
        GlobalContext.isTestUpdate = options.IsUpdating;
        GlobalContext.webServer = options.WebServer;
    }

    /// <summary>
    /// Ends the game normally at the first signal from outside. A second signal ends the process at once.
    /// </summary>
    private static void OnStopSignal(PosixSignalContext signal)
    {
        signal.Cancel = !App.IsQuitting;
        App.Quit();
    }
}
