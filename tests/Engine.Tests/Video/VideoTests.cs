using System.Text;
using StbImageWriteSharp;
using Xunit;

namespace Engine.Tests.Video;

/// <summary>Plays a video of four grey images. Each is visible for half a second. The sound has the same length.</summary>
public sealed class VideoTests : WorldTest
{
    private const int WIDTH = 16, HEIGHT = 8;
    /// <summary>Images and samples per second.</summary>
    private const int IMAGE_RATE = 2, SAMPLE_RATE = 100;
    /// <summary>The length in seconds.</summary>
    private const float LENGTH = 2;

    private static readonly byte[] mGreys = [10, 80, 150, 220];

    private readonly VideoPlayer mPlayer = new SceneObject("player", typeof(VideoPlayer)).GetComponent<VideoPlayer>()!;

    [Fact]
    public void The_player_shows_each_image_at_its_time_and_keeps_the_last_one()
    {
        mPlayer.Clip = ReadVideo(CreateVideoFile());
        Assert.Equal(LENGTH, mPlayer.Clip.Length);
        Assert.Equal(mGreys.Length, mPlayer.Clip.ImageCount);
        Assert.Equal(1, mPlayer.SoundCount);
        Assert.Null(mPlayer.Texture);

        // Each of the four images is visible for half a second.
        mPlayer.Play();
        Assert.Equal(0, FindImageIndex());
        foreach (int expectedIndex in (int[])[0, 1, 2, 3, 3])
        {
            Step(1, seconds: 0.45f);
            Assert.Equal(expectedIndex, FindImageIndex());
        }

        Assert.False(mPlayer.IsPlaying);
        Assert.Equal(LENGTH, mPlayer.Time);
        Assert.False(mPlayer.GetComponent<AudioSource>()!.IsPlaying);
    }

    [Fact]
    public void A_loop_continues_at_the_right_time_after_a_long_frame()
    {
        mPlayer.Clip = ReadVideo(CreateVideoFile());
        mPlayer.Loop = true;
        mPlayer.Play();

        // After two loops, the video is at 1.25 seconds, which is in its third image.
        Step(1, seconds: 2 * LENGTH + 1.25f);
        Assert.True(mPlayer.IsPlaying);
        Assert.Equal(1.25f, mPlayer.Time);
        Assert.Equal(2, FindImageIndex());
        Assert.True(mPlayer.GetComponent<AudioSource>()!.IsPlaying);

        // The next loop begins in this second.
        Step(1, seconds: 1);
        Assert.Equal(1.25f + 1 - LENGTH, mPlayer.Time, 3);
    }

    [Fact]
    public void A_video_plays_its_sound_with_the_set_volume_until_its_object_is_deactivated()
    {
        const float VOLUME = 0.1f;
        mPlayer.Clip = ReadVideo(CreateVideoFile());
        mPlayer.Play();

        mPlayer.SetVolume(sound: 0, VOLUME);
        Step(1, seconds: 0.1f);
        AudioSource sound = mPlayer.GetComponent<AudioSource>()!;
        Assert.True(sound.IsPlaying);
        Assert.Equal(VOLUME, sound.Volume);

        mPlayer.SceneObject.SetActive(false);
        Assert.False(mPlayer.IsPlaying);
    }

    [Fact]
    public void A_truncated_video_can_be_played_if_it_contains_an_image()
    {
        // Only a part of the last sound is missing here.
        byte[] file = CreateVideoFile();
        Assert.Equal(mGreys.Length, ReadVideo(file[..^60]).ImageCount);

        // These parts end before the first image is complete.
        foreach (int length in (int[])[0, 11, 40, 200])
        {
            var error = Assert.Throws<AssetException>(() => ReadVideo(file[..length]));
            Assert.StartsWith("a.avi", error.Message);
        }
    }

    /// <summary>The result may be a video or an <see cref="AssetException"/>, but no other exception.</summary>
    [Fact]
    public void A_damaged_byte_in_the_header_causes_no_unexpected_exception()
    {
        const int HEADER_LENGTH = 400;
        byte[] file = CreateVideoFile();
        for (int i = 0; i < HEADER_LENGTH; i++)
        {
            byte[] damaged = [.. file];
            damaged[i] ^= 0xFF;
            Exception? error = Record.Exception(() => ReadVideo(damaged));
            Assert.True(error is null or AssetException, $"byte {i}");
        }
    }

    [Fact]
    public void A_file_with_a_million_nested_lists_is_refused()
    {
        // Every list claims to contain the rest of the file.
        byte[] size = ToBytes(int.MaxValue);
        byte[] list = [.. "LIST"u8, .. size, .. "strl"u8];
        byte[] file = [.. "RIFF"u8, .. size, .. "AVI "u8, .. Enumerable.Repeat(list, 1_000_000).SelectMany(bytes => bytes)];

        Assert.Throws<AssetException>(() => ReadVideo(file));
    }

    /// <summary>Returns the index of the current image. Its grey differs a little from the original because of the compression.</summary>
    private int FindImageIndex()
    {
        const int TOLERANCE = 2;
        int grey = mPlayer.Texture!.GetPixels()[0].R;
        return Array.FindIndex(mGreys, original => Math.Abs(original - grey) <= TOLERANCE);
    }

    private static VideoClip ReadVideo(byte[] file) => new Content().Read<VideoClip>("a.avi", file);

    /// <summary>Returns an .avi file with a stream of .jpg images and a stream of sound samples.</summary>
    private static byte[] CreateVideoFile()
    {
        const int BYTES_PER_SAMPLE = 2;
        byte[] imageFormat = ToBytes(40, WIDTH, HEIGHT);
        byte[] soundFormat = [1, 0, 1, 0, .. ToBytes(SAMPLE_RATE, SAMPLE_RATE * BYTES_PER_SAMPLE), BYTES_PER_SAMPLE, 0, 16, 0];
        byte[] header = CreateList("hdrl",
            CreateList("strl",
                CreateBlock("strh", [.. "vidsMJPG"u8, .. ToBytes(0, 0, 0, 1, IMAGE_RATE)]), CreateBlock("strf", imageFormat)),
            CreateList("strl",
                CreateBlock("strh", [.. "auds"u8, .. ToBytes(0, 0, 0, 0, 1, SAMPLE_RATE)]), CreateBlock("strf", soundFormat)));

        // Each image is followed by the sound for the same time.
        var content = new List<byte>();
        foreach (byte grey in mGreys)
        {
            content.AddRange(CreateBlock("00dc", CreateImageFile(grey)));
            content.AddRange(CreateBlock("01wb", new byte[SAMPLE_RATE / IMAGE_RATE * BYTES_PER_SAMPLE]));
        }
        return CreateBlock("RIFF", [.. "AVI "u8, .. header, .. CreateList("movi", [.. content])]);
    }

    private static byte[] CreateImageFile(byte grey)
    {
        byte[] pixels = [.. Enumerable.Repeat(grey, WIDTH * HEIGHT * 3)];
        using var file = new MemoryStream();
        new ImageWriter().WriteJpg(pixels, WIDTH, HEIGHT, ColorComponents.RedGreenBlue, file, quality: 90);
        return file.ToArray();
    }

    private static byte[] CreateList(string name, params byte[][] blocks) =>
        CreateBlock("LIST", [.. Encoding.ASCII.GetBytes(name), .. blocks.SelectMany(block => block)]);

    /// <summary>Returns a block: its name, the length of its content, and its content. Its total length is always even.</summary>
    private static byte[] CreateBlock(string name, byte[] content) =>
        [.. Encoding.ASCII.GetBytes(name), .. BitConverter.GetBytes(content.Length), .. content, .. new byte[content.Length & 1]];

    private static byte[] ToBytes(params int[] numbers) => [.. numbers.SelectMany(BitConverter.GetBytes)];
}
