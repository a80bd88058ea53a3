/*
 * Writes one temporary bundle in the setup, which both benchmarks open and close again within each
 * call, so that no call finds it still open from the one before. The difference between their
 * results is the cost of reading the assets.
 */
using BenchmarkDotNet.Attributes;
using Engine;

namespace Kestrun.Benchmarks;

/// <summary>Opens a bundle of 50 MB, and reads its 1,000 assets.</summary>
[MemoryDiagnoser]
public class BundleBenchmarks
{
    private const int ASSETS = 1_000;
    private const int ASSET_SIZE = 50_000;

    /// <summary>
    /// The file exists, empty, from here on; WriteBundle fills it and Dispose deletes it.
    /// </summary>
    private readonly string mFile = Path.GetTempFileName();
    private Host mHost = null!;

    [GlobalSetup]
    public void WriteBundle()
    {
        mHost = new Host(new());
        // The fixed seed gives the same bytes in every run, which keeps results comparable.
        var random = new Random(1);
        var info = new BundleInfo { Name = "data" };
        var assets = new List<(string, byte[])>();
        for (int i = 0; i < ASSETS; i++)
        {
            string name = $"{Bundle.RESOURCES_ROOT}Data/{i}.bytes";
            info.Assets[name] = [nameof(TextAsset)];
            assets.Add((name, CreateBytes(random)));
        }
        BundleWriter.Write(mFile, info, assets);
    }

    [GlobalCleanup]
    public void Dispose()
    {
        mHost.Dispose();
        File.Delete(mFile);
    }

    [Benchmark]
    public void Open() => Bundle.Open(mFile)!.Close(withObjects: true);

    [Benchmark]
    public int OpenAndReadAll()
    {
        Bundle bundle = Bundle.Open(mFile)!;
        int count = bundle.ReadAll<TextAsset>().Length;
        bundle.Close(withObjects: true);
        return count;
    }

    /// <summary>Returns random data that could be compressed to half of its size, as tables and models can.</summary>
    private static byte[] CreateBytes(Random random)
    {
        var bytes = new byte[ASSET_SIZE];
        // Values from 0 to 15 leave the upper four bits of each byte zero, hence the half.
        for (int i = 0; i < bytes.Length; i++)
            bytes[i] = (byte)random.Next(16);
        return bytes;
    }
}
