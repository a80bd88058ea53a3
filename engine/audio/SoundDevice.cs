using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Raylib_cs;

namespace Engine;

/// <summary>
/// The connection to the loudspeakers. It is opened with the first sound of a game that has a window. Without a sound
/// device the game continues silently.
/// </summary>
internal static unsafe class SoundDevice
{
    private const int RATE = 44100;
    /// <summary>
    /// A device that plays samples more than this many times as fast as real time is only a dummy, and is closed.
    /// </summary>
    private const double MAX_SPEED = 2;

    private static AudioStream mStream;
    private static bool mHasTriedToOpen, mIsOpen;
    private static volatile bool mIsPaused;
    private static readonly Mixer mMixer = new();
    private static Voice[] mVoices = [];
    /// <summary>
    /// The number of samples of each channel that were played. Those played while the game was paused don't count,
    /// because the game's clock stands still then, too.
    /// </summary>
    private static long mPlayedFrames;
    private static double mOpenTime;

    public static void Play(Voice voice)
    {
        if (!mHasTriedToOpen)
            Open();
        if (!mIsOpen)
        {
            voice.HasEnded = true;
            return;
        }
        voice.Clip.StartDecoding();
        Volatile.Write(ref mVoices, [.. mVoices.Where(other => !other.HasEnded), voice]);
    }

    private static void Open()
    {
        if (Host.Current is not { HasWindow: true })
            return;
        mHasTriedToOpen = true;
        if (!HasOutputDevice())
            return;
        // The sound library writes messages when a device is missing or removed. They don't help the player, so switch
        // them off.
        Raylib.SetTraceLogLevel(TraceLogLevel.None);
        Raylib.InitAudioDevice();
        if (Raylib.IsAudioDeviceReady())
        {
            const int BITS_PER_SAMPLE = 32, CHANNELS = 2;
            mStream = Raylib.LoadAudioStream(RATE, BITS_PER_SAMPLE, CHANNELS);
            Raylib.SetAudioStreamCallback(mStream, &FillBuffer);
            Raylib.PlayAudioStream(mStream);
            mIsOpen = true;
            mPlayedFrames = 0;
            mOpenTime = Time.RealNow;
        }
        Raylib.SetTraceLogLevel(TraceLogLevel.Warning);
    }

    /// <summary>
    /// True if a sound device exists. On Linux this is checked first, because the sound system writes many errors if it
    /// has to open a device that is missing.
    /// </summary>
    private static bool HasOutputDevice()
    {
        if (!OperatingSystem.IsLinux())
            return true;
        // A sound server, on another machine or on this one.
        if (!string.IsNullOrEmpty(Environment.GetEnvironmentVariable("PULSE_SERVER")))
            return true;
        string runtimeFolder = Environment.GetEnvironmentVariable("XDG_RUNTIME_DIR") ?? "";
        if (File.Exists(Path.Combine(runtimeFolder, "pulse", "native")))
            return true;
        // A sound card that can play.
        return Directory.Exists("/dev/snd") && Directory.EnumerateFiles("/dev/snd", "pcm*p").Any();
    }

    /// <summary>Must be called in each frame. Closes the device if it is only a dummy; see <see cref="MAX_SPEED"/>.</summary>
    public static void Update()
    {
        if (!mIsOpen)
            return;
        mIsPaused = Window.IsMinimised && !App.RunInBackground;
        // A device that plays much faster than real time is only a dummy.
        double playedSeconds = (double)Interlocked.Read(ref mPlayedFrames) / RATE;
        if (playedSeconds > (Time.RealNow - mOpenTime + 1) * MAX_SPEED)
            Close(canReopen: false);
    }

    public static void Close() => Close(canReopen: true);

    /// <param name="canReopen">True if the next sound opens the device again.</param>
    private static void Close(bool canReopen)
    {
        if (mIsOpen)
        {
            Raylib.UnloadAudioStream(mStream);
            Raylib.CloseAudioDevice();
        }
        mIsOpen = false;
        mHasTriedToOpen = !canReopen;
        mVoices = [];
    }

    /// <summary>Fills the device's buffer with the next samples. The device calls this on its own thread.</summary>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    private static void FillBuffer(void* buffer, uint frames)
    {
        var output = new Span<float>(buffer, (int)frames * 2);
        bool isPaused = mIsPaused;
        if (!isPaused)
            Interlocked.Add(ref mPlayedFrames, frames);
        mMixer.Mix(isPaused ? [] : Volatile.Read(ref mVoices), output, RATE);
    }
}
