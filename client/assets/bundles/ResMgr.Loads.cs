using System.Collections;
using System.Security.Cryptography;
using Engine;

namespace Kestrun.Game;

/// <content>
/// The bundles that are loading. Code that needs one of these bundles waits for the running load, instead of opening
/// the bundle a second time.
/// </content>
public sealed partial class ResMgr
{
    private readonly Dictionary<string, BundleLoad> mRunningLoads = [];

    /// <summary>
    /// A routine that opens a bundle without counting a use. If the bundle is already loading, it waits for that load.
    /// </summary>
    public IEnumerator LoadAB(VersionFile.FileInfoStruct? record)
    {
        if (record is null || IsAbLoaded(record.name))
            yield break;
        if (mRunningLoads.ContainsKey(record.name))
        {
            yield return WaitForLoad(record.name);
            yield break;
        }
        BundleLoad load = BeginLoad(record.name);
        try
        {
            yield return OpenBundleFile(record, load);
        }
        finally
        {
            EndLoad(record.name, load);
        }
    }

    private BundleLoad BeginLoad(string abName)
    {
        var load = new BundleLoad();
        mRunningLoads[abName] = load;
        return load;
    }

    private IEnumerator WaitForLoad(string abName)
    {
        while (mRunningLoads.ContainsKey(abName))
            yield return null;
    }

    private IEnumerator OpenBundleFile(VersionFile.FileInfoStruct record, BundleLoad load)
    {
        var opener = new BundleOpener(this, record);
        yield return opener.Run();
        Bundle? bundle = opener.Bundle;
        if (bundle == null)
            StartFileCheck(record);
        else if (bundle.Name == "")
            bundle.Name = record.name;

        if (IsStillWanted(record.name, load))
        {
            OnABLoaded(opener.Error, bundle, record.name);
            yield break;
        }
        // A new login has cancelled this load, and may have started another load of the same bundle. Wait for the new
        // load, and keep only the bundle that it has opened.
        yield return WaitForLoad(record.name);
        if (bundle != null && bundle != GetABByName(record.name))
            bundle.Close(withObjects: false);
    }

    /// <summary>Ends a load, successful or not, so that other routines stop waiting for it.</summary>
    private void EndLoad(string abName, BundleLoad load)
    {
        if (!IsStillWanted(abName, load))
            return;
        mRunningLoads.Remove(abName);
        InvokeLoadedCallback(abName);
    }

    /// <summary>
    /// False if a new login has cancelled a load. Another load of the same bundle may already be running then.
    /// </summary>
    private bool IsStillWanted(string abName, BundleLoad load) => mRunningLoads.GetValueOrDefault(abName) == load;

    /// <summary>
    /// True if a bundle's load can't end before another bundle is open, or if both are the same bundle.
    /// </summary>
    private bool IsWaitingFor(string abName, string otherName)
    {
        if (abName == otherName)
            return true;
        if (!mRunningLoads.TryGetValue(abName, out BundleLoad? load))
            return false;
        return load.AwaitedBundles.Exists(awaited => IsWaitingFor(awaited, otherName));
    }

    /// <summary>
    /// The load of one bundle, from its first dependency until the bundle is open or has failed to open.
    /// </summary>
    private sealed class BundleLoad
    {
        /// <summary>The dependencies that aren't open yet.</summary>
        public List<string> AwaitedBundles { get; } = [];
    }

    /// <summary>Opens one bundle file, and deciphers it first if it is confidential.</summary>
    private sealed class BundleOpener(ResMgr loader, VersionFile.FileInfoStruct record)
    {
        /// <summary>The result of <see cref="Run"/>; null if the file can't be opened.</summary>
        public Bundle? Bundle { get; private set; }
        public string? Error => Bundle == null ? $"The bundle can't be opened: {record.loadPath}" : null;

        public IEnumerator Run()
        {
            yield return OpenOnce();
            if (Bundle != null)
                yield break;
            bool isReplaced = loader.TryReplaceDamagedFile(record);
            if (isReplaced)
                yield return OpenOnce();
        }

        private IEnumerator OpenOnce()
        {
            if (!record.confidential)
            {
                BundleRequest fileRequest = Bundle.OpenAsync(record.loadPath);
                yield return fileRequest;
                Bundle = fileRequest.Bundle;
                yield break;
            }

            using WebRequest read = WebRequest.Get(CommonHelper.GetLocalFileWWWURL(record.loadPath)).Send();
            yield return read;
            if (read.Error is not null)
                yield break;
            byte[] bytes = read.Bytes;
            try
            {
                CryptHelper.SimpleDecrypt(bytes);
            }
            catch (CryptographicException e)
            {
                // End without an exception, so that the load is reported as failed.
                LogHelper.Error(e.Message);
                yield break;
            }
            BundleRequest memoryRequest = Bundle.OpenAsync(bytes);
            yield return memoryRequest;
            Bundle = memoryRequest.Bundle;
        }
    }
}
