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
        // As after a virus scanner. Without a word the player would see nothing at all.
        catch (Exception e) when (e.GetBaseException() is DllNotFoundException or FileNotFoundException)
        {
            Notice.Show(Console.Error,
                $"The game's folder isn't whole any more. Please install the game again.\n{e.GetBaseException().Message.Split('\n')[0]}");
            return 1;
        }
    }

    private static int Run(string[] args)
    {
        Options options;
        try
        {
            options = Options.Parse(args).WithServersIn(AppContext.BaseDirectory);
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

        // The game says in its window what it lacks. Where none can open, this is the only place.
        if (XDisplay.MissingPackages.Any() && SystemLibraries.FindFault() is { } lack)
        {
            Notice.Show(Console.Error, lack);
            return 1;
        }

        Apply(options);
        Task<LocalServers.Running?>? servers = options.Servers.Length > 0 ? LocalServers.Begin(options.Servers) : null;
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
                LongestFrame = options.LongestFrame,
            });
            // Who asks for a size wants to see it.
            if (!options.HasSize)
                WindowKeeper.Start();
            using PosixSignalRegistration interrupt = PosixSignalRegistration.Create(PosixSignal.SIGINT, Quit);
            // The terminal was closed.
            using PosixSignalRegistration hangUp = PosixSignalRegistration.Create(PosixSignal.SIGHUP, Quit);
            using PosixSignalRegistration terminate = PosixSignalRegistration.Create(PosixSignal.SIGTERM, Quit);
            if (servers is not null)
                LocalServers.Keep(servers, options.Servers);
            if (!FirstScene.Open(options.Scene))
            {
                Notice.Show(Console.Error, $"The game's files in {App.PackagePath} aren't whole. Please install the game again.");
                return 1;
            }
            if (options.CapturePath is not null)
                PictureSeries.Start(options.CapturePath);
            host.Run();
            if (!options.HasSize)
                WindowKeeper.Remember();
            return 0;
        }
        catch (InvalidOperationException e)
        {
            Notice.Show(Console.Error, e.Message);
            return 1;
        }
    }

    /// <summary>Tells the client what the player wants of it.</summary>
    internal static void Apply(Options options)
    {
        GlobalConstant.IS_NETWORK = !options.IsOffline;
        GlobalConstant.START_CASE = options.Case;
        GlobalContext.isTestUpdate = options.IsUpdating;
        GlobalContext.webServer = options.WebServer;
    }

    /// <summary>Whoever stops the game from outside gets the same end as the player; who insists, a quick one.</summary>
    private static void Quit(PosixSignalContext signal)
    {
        signal.Cancel = !App.IsQuitting;
        App.Quit();
    }
}
