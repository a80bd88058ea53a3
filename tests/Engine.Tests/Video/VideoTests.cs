using System.Text;
using StbImageWriteSharp;
using Xunit;

namespace Engine.Tests.Video;

/// <summary>A film of four grey pictures, half a second each, with a sound as long.</summary>
public sealed class VideoTests : WorldTest
{
    private const int RATE = 2, SOUND_RATE = 100;
    private static readonly byte[] mGreys = [10, 80, 150, 220];

    private readonly VideoPlayer mPlayer = new SceneObject("player", typeof(VideoPlayer)).GetComponent<VideoPlayer>()!;

    private int Grey => mPlayer.Texture!.GetPixels()[0].R;

    [Fact]
    public void Pictures_keep_time_with_the_clock_and_the_last_one_stays()
    {
        mPlayer.Clip = Film(MakeFilm());
        Assert.Equal((2f, 4, 1), (mPlayer.Clip.Length, mPlayer.Clip.ImageCount, mPlayer.SoundCount));
        Assert.Null(mPlayer.Texture);
        mPlayer.Play();
        Assert.InRange(Grey, 8, 12);
        var seen = new List<int>();
        for (int i = 0; i < 5; i++)
        {
            Step(1, 0.45f);
            seen.Add((Grey + 35) / 70);
        }
        Assert.Equal([0, 1, 2, 3, 3], seen);
        Assert.Equal((false, 2f), (mPlayer.IsPlaying, mPlayer.Time));
        Assert.False(mPlayer.GetComponent<AudioSource>()!.IsPlaying);
    }

    [Fact]
    public void In_a_loop_picture_and_sound_begin_again_together_also_after_a_long_frame()
    {
        (mPlayer.Clip, mPlayer.Loop) = (Film(MakeFilm()), true);
        mPlayer.Play();
        mPlayer.SetVolume(0, 0.1f);
        Step(1, 5.25f);
        Assert.Equal((true, 1.25f, 2), (mPlayer.IsPlaying, mPlayer.Time, (Grey + 35) / 70));
        AudioSource sound = mPlayer.GetComponent<AudioSource>()!;
        Assert.Equal((true, 0.1f), (sound.IsPlaying, sound.Volume));
        Step(1, 1);
        Assert.Equal(0.25f, mPlayer.Time, 3);
        mPlayer.SceneObject.SetActive(false);
        Assert.False(mPlayer.IsPlaying);
    }

    /// <summary>A file that was cut off plays as far as it goes; one without a whole picture is refused by its name.</summary>
    [Fact]
    public void A_broken_film_is_refused_or_shorter()
    {
        byte[] file = MakeFilm();
        Assert.Equal(4, Film(file[..^60]).ImageCount);
        foreach (int length in (int[])[0, 11, 40, 200])
            Assert.StartsWith("a.avi", Assert.Throws<AssetException>(() => Film(file[..length])).Message);
        foreach (int at in Enumerable.Range(0, 400))
        {
            byte[] spoiled = [.. file];
            spoiled[at] ^= 0xFF;
            // Whatever comes of it, the reader answers with a film or with its own refusal.
            Assert.True(Record.Exception(() => Film(spoiled)) is null or AssetException, $"byte {at}");
        }
    }

    private static VideoClip Film(byte[] file) => new Content().Read<VideoClip>("a.avi", file);

    private static byte[] MakeFilm()
    {
        byte[] picture = Numbers(40, 16, 8), wave = [1, 0, 1, 0, .. Numbers(SOUND_RATE, SOUND_RATE * 2), 2, 0, 16, 0];
        byte[] header = List("hdrl",
            List("strl", Block("strh", [.. "vidsMJPG"u8, .. Numbers(0, 0, 0, 1, RATE)]), Block("strf", picture)),
            List("strl", Block("strh", [.. "auds"u8, .. Numbers(0, 0, 0, 0, 1, SOUND_RATE)]), Block("strf", wave)));
        byte[] pictures = [.. mGreys.SelectMany(grey =>
            Block("00dc", Picture(grey)).Concat(Block("01wb", new byte[SOUND_RATE / RATE * 2])))];
        return Block("RIFF", [.. "AVI "u8, .. header, .. List("movi", pictures)]);
    }

    private static byte[] Picture(byte grey)
    {
        using var file = new MemoryStream();
        new ImageWriter().WriteJpg([.. Enumerable.Repeat(grey, 16 * 8 * 3)], 16, 8, ColorComponents.RedGreenBlue, file, 90);
        return file.ToArray();
    }

    private static byte[] Numbers(params int[] numbers) => [.. numbers.SelectMany(BitConverter.GetBytes)];
    private static byte[] List(string name, params byte[][] blocks) =>
        Block("LIST", [.. Encoding.ASCII.GetBytes(name), .. blocks.SelectMany(block => block)]);
    private static byte[] Block(string name, byte[] data) =>
        [.. Encoding.ASCII.GetBytes(name), .. BitConverter.GetBytes(data.Length), .. data, .. new byte[data.Length & 1]];
}
