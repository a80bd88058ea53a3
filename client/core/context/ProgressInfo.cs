using Engine;

namespace Kestrun;

public static partial class GlobalContext
{
    public enum ProgressType { None = 0, DownloadRes = 1, LoadRes = 2, Finish = 3 }

    /// <summary>The progress of loading and downloading, which the loading windows show.</summary>
    public struct ProgressInfo
    {
        private const float MEGABYTE = 1048576;

        public string? tips;
        public string[]? extraTips;
        public string? error;
        public float progress;
        /// <summary>
        /// The progress that the bar of the loading window slowly approaches, except during a download.
        /// </summary>
        public float nextProgress;
        [Given] public float loadResProgress;
        public string? countFormat;
        public int curCount;
        public int totalCount;
        public long downloadedSize;
        public long totalSize;
        /// <summary>The download speed in bytes per second.</summary>
        public long downloadedSpeed;
        /// <summary>True if the progress is calculated from the downloaded bytes.</summary>
        public bool autoIncrement;
        /// <summary>The total size in megabytes, rounded to two decimals.</summary>
        public float totalDecoSize;
        public float curDecoSize;
        public ProgressType type;
        /// <summary>The last progress of each phase.</summary>
        public Dictionary<ProgressType, float>? ptypeProgress;

        /// <summary>
        /// Sets the progress. If the text differs from the last one, a new phase begins, and the counts and errors of
        /// the last phase are cleared.
        /// </summary>
        public void Set(string? tips, float progress, ProgressType ptype, float nextProgress)
        {
            // A new text begins a new step. Forget the numbers of the last one.
            if (tips is not null && tips != this.tips)
            {
                Clear();
                this.tips = tips;
                type = ptype;
            }
            this.progress = progress;
            this.nextProgress = nextProgress;
            SaveProgress(progress, ptype);
        }

        public void SetExtraTips(string[]? extraTips) => this.extraTips = extraTips;
        [Given] public void SetCountFormat(string? countFormat) => this.countFormat = countFormat;

        /// <summary>
        /// Sets the error text, without the stack trace if it is an exception. Null clears the error.
        /// </summary>
        public void SetError(string? error)
        {
            this.error = error is null ? null : RemoveStackTrace(error);
            autoIncrement = error is null;
        }

        public void SetCount(int curCount, int totalCount)
        {
            this.curCount = curCount;
            this.totalCount = totalCount;
        }

        [Given]
        public void SetMB(float progress, long total)
        {
            Log.Info($"SetMB :{progress}");
            this.progress = progress;
            float megabytes = total / MEGABYTE;
            curDecoSize = RoundToTwoDecimals(megabytes * progress);
            totalDecoSize = RoundToTwoDecimals(megabytes);
        }

        public void SetDownloadedInfo(long downloadedSize, long totalSize, long speed)
        {
            this.downloadedSize = downloadedSize;
            this.totalSize = totalSize;
            downloadedSpeed = speed;
        }

        /// <summary>Sets <see cref="autoIncrement"/>, unless there is an error.</summary>
        public void SetAutoIncrement(bool autoIncrement)
        {
            if (error is null)
                this.autoIncrement = autoIncrement;
        }

        public void SaveProgress(float progress, ProgressType ptype)
        {
            ptypeProgress ??= [];
            ptypeProgress[ptype] = progress;
        }

        public readonly float GetProgressByType(ProgressType ptype) => ptypeProgress?.GetValueOrDefault(ptype) ?? 0;

        /// <summary>Resets everything except <see cref="nextProgress"/>.</summary>
        public void Clear()
        {
            ptypeProgress?.Clear();
            this = new ProgressInfo
            {
                nextProgress = nextProgress,
                ptypeProgress = ptypeProgress,
                autoIncrement = true,
            };
        }

        private static string RemoveStackTrace(string error)
        {
            int exceptionIndex = error.IndexOf("Exception", StringComparison.Ordinal);
            if (exceptionIndex < 0)
                return error;
            // A line of a stack trace begins with "at". This also finds the two letters inside a word of the message.
            int stackIndex = error.IndexOf("at", exceptionIndex, StringComparison.Ordinal);
            return stackIndex < 0 ? error : error[..stackIndex];
        }

        private static float RoundToTwoDecimals(float value) => MathF.Round(value * 100) / 100;
    }
}
