using System.Collections;
using System.Security.Cryptography;
using Engine;

namespace Kestrun.Game;

/// <content>
/// The bundles that are on their way. Whoever wants one of them, for whatever reason, waits for it instead of opening it
/// a second time.
/// </content>
public sealed partial class ResMgr
{
    private readonly Dictionary<string, BundleLoad> mLoads = [];

    /// <summary>
    /// A routine that opens a bundle for the first time, or waits for another one that does. It counts no use: that is
    /// <see cref="LoadGameAB"/>.
    /// </summary>
    public IEnumerator LoadAB(VersionFile.FileInfoStruct? record)
    {
        if (record is null || IsAbLoaded(record.name))
            yield break;
        if (mLoads.ContainsKey(record.name))
        {
            yield return WaitForLoad(record.name);
            yield break;
        }
        BundleLoad load = Begin(record.name);
        try
        {
            yield return OpenFile(record, load);
        }
        finally
        {
            End(record.name, load);
        }
    }

    private BundleLoad Begin(string abName) => mLoads[abName] = new();

    private IEnumerator WaitForLoad(string abName)
    {
        while (mLoads.ContainsKey(abName))
            yield return null;
    }

    private IEnumerator OpenFile(VersionFile.FileInfoStruct record, BundleLoad load)
    {
        var opening = new Opening(this, record);
        yield return opening.Run();
        if (opening.Bundle != null && opening.Bundle.Name == "")
            opening.Bundle.Name = record.name;
        if (opening.Bundle == null)
            CheckFile(record);
        if (mLoads.GetValueOrDefault(record.name) == load)
        {
            OnABLoaded(opening.Error, opening.Bundle, record.name);
            yield break;
        }
        // Nobody wants it any more, unless another login is opening the same file: then that gets the same bundle.
        yield return WaitForLoad(record.name);
        if (opening.Bundle != null && opening.Bundle != GetABByName(record.name))
            opening.Bundle.Close(withObjects: false);
    }

    /// <summary>However it ended, nobody waits for it any longer.</summary>
    private void End(string abName, BundleLoad load)
    {
        // All may have been cleared meanwhile, and another one have begun.
        if (mLoads.GetValueOrDefault(abName) != load)
            return;
        mLoads.Remove(abName);
        CallBack(abName);
    }

    /// <summary>A bundle's load is that of another one, or can't go on before that.</summary>
    private bool IsWaitingFor(string abName, string other) => abName == other ||
        mLoads.TryGetValue(abName, out BundleLoad? load) && load.Awaited.Exists(needed => IsWaitingFor(needed, other));

    /// <summary>One bundle on its way, from the first one that it needs until it is open or can't be opened.</summary>
    private sealed class BundleLoad
    {
        /// <summary>What it needs and what isn't open yet. When there is nothing left, its own file is next.</summary>
        public List<string> Awaited { get; } = [];
    }

    /// <summary>One bundle file, deciphered if need be.</summary>
    private sealed class Opening(ResMgr loader, VersionFile.FileInfoStruct record)
    {
        public Bundle? Bundle { get; private set; }
        public string? Error => Bundle == null ? $"The bundle can't be opened: {record.loadPath}" : null;

        public IEnumerator Run()
        {
            yield return Open();
            if (Bundle == null && loader.HasOtherPlace(record))
                yield return Open();
        }

        private IEnumerator Open()
        {
            if (!record.confidential)
            {
                BundleRequest file = Bundle.OpenAsync(record.loadPath);
                yield return file;
                Bundle = file.Bundle;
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
                // Whoever waits for this bundle has to hear that it won't come.
                LogHelper.Error(e.Message);
                yield break;
            }
            BundleRequest memory = Bundle.OpenAsync(bytes);
            yield return memory;
            Bundle = memory.Bundle;
        }
    }
}
