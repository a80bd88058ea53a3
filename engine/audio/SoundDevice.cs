using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Raylib_cs;

namespace Engine;

/// <summary>
/// The way to the loudspeakers, opened with the first sound of a game that has a window. Where there is none, the game
/// stays silent and notices nothing.
/// </summary>
internal static unsafe class SoundDevice
{
    private const int RATE = 44100;
    /// <summary>A device that plays this much more than time allows isn't one.</summary>
    private const double TOO_FAST = 2;

    private static AudioStream mStream;
    private static bool mWasTried, mIsOpen;
    private static volatile bool mIsPaused;
    private static readonly Mixer mMixer = new();
    private static Voice[] mVoices = [];
    /// <summary>Without what was silent because the game stood still, as its clock did.</summary>
    private static long mPlayed;
    private static double mOpened;

    public static void Start(Voice voice)
    {
        if (!mWasTried)
            Open();
        if (!mIsOpen)
        {
            voice.HasEnded = true;
            return;
        }
        voice.Clip.Unpack();
        Volatile.Write(ref mVoices, [.. mVoices.Where(other => !other.HasEnded), voice]);
    }

    private static void Open()
    {
        if (Host.Current is not { HasWindow: true })
            return;
        mWasTried = true;
        if (!HasLoudspeaker())
            return;
        // The device may come and go without the game; what the library thinks of that is of no use to anybody.
        Raylib.SetTraceLogLevel(TraceLogLevel.None);
        Raylib.InitAudioDevice();
        if (Raylib.IsAudioDeviceReady())
        {
            mStream = Raylib.LoadAudioStream(RATE, 32, 2);
            Raylib.SetAudioStreamCallback(mStream, &Fill);
            Raylib.PlayAudioStream(mStream);
            (mIsOpen, mPlayed, mOpened) = (true, 0, Time.RealNow);
        }
        Raylib.SetTraceLogLevel(TraceLogLevel.Warning);
    }

    /// <summary>On Linux the sound system complains at length when it is asked for a device that isn't there.</summary>
    private static bool HasLoudspeaker()
    {
        if (!OperatingSystem.IsLinux())
            return true;
        string runtime = Environment.GetEnvironmentVariable("XDG_RUNTIME_DIR") ?? "";
        return Environment.GetEnvironmentVariable("PULSE_SERVER") is { Length: > 0 }
            || File.Exists(Path.Combine(runtime, "pulse", "native"))
            || Directory.Exists("/dev/snd") && Directory.EnumerateFiles("/dev/snd", "pcm*p").Any();
    }

    public static void Watch()
    {
        if (!mIsOpen)
            return;
        mIsPaused = Window.IsMinimized && !App.RunInBackground;
        double seconds = (double)Interlocked.Read(ref mPlayed) / RATE;
        if (seconds > (Time.RealNow - mOpened + 1) * TOO_FAST)
            Close(forGood: true);
    }

    public static void Close() => Close(forGood: false);

    private static void Close(bool forGood)
    {
        if (mIsOpen)
        {
            Raylib.UnloadAudioStream(mStream);
            Raylib.CloseAudioDevice();
        }
        (mIsOpen, mWasTried, mVoices) = (false, forGood, []);
    }

    /// <summary>Runs on the device's own thread.</summary>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    private static void Fill(void* buffer, uint frames)
    {
        var output = new Span<float>(buffer, (int)frames * 2);
        bool isPaused = mIsPaused;
        if (!isPaused)
            Interlocked.Add(ref mPlayed, frames);
        mMixer.Mix(isPaused ? [] : Volatile.Read(ref mVoices), output, RATE);
    }
}
