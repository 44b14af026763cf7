using System.Runtime.CompilerServices;
using static System.Runtime.CompilerServices.MethodImplOptions;

namespace VexilEngine
{
    /// <summary>The player as a whole: levels, folders, facts about the platform, and quitting.</summary>
    public static class Application
    {
        private const int ByName = -1;

        private static LogCallback s_LogCallback;

        /// <summary>Its number, or -1 for a downloaded level, which only its name loads again.</summary>
        public static extern int loadedLevel
        {
            [MethodImpl(InternalCall)] get;
        }

        public static extern string loadedLevelName
        {
            [MethodImpl(InternalCall)] get;
        }

        public static extern bool isLoadingLevel
        {
            [MethodImpl(InternalCall)] get;
        }

        public static extern int levelCount
        {
            [MethodImpl(InternalCall)] get;
        }

        public static extern int streamedBytes
        {
            [MethodImpl(InternalCall)] get;
        }

        public static extern bool isPlaying
        {
            [MethodImpl(InternalCall)] get;
        }

        public static extern bool isEditor
        {
            [MethodImpl(InternalCall)] get;
        }

        public static bool isPlayer => !isEditor;

        public static extern bool isWebPlayer
        {
            [MethodImpl(InternalCall)] get;
        }

        public static extern bool webSecurityEnabled
        {
            [MethodImpl(InternalCall)] get;
        }

        public static extern string webSecurityHostUrl
        {
            [MethodImpl(InternalCall)] get;
        }

        public static extern int platform
        {
            [MethodImpl(InternalCall)] get;
        }

        public static extern int systemLanguage
        {
            [MethodImpl(InternalCall)] get;
        }

        public static extern string vexilVersion
        {
            [MethodImpl(InternalCall)] get;
        }

        public static extern string dataPath
        {
            [MethodImpl(InternalCall)] get;
        }

        public static extern string persistentDataPath
        {
            [MethodImpl(InternalCall)] get;
        }

        public static extern string temporaryCachePath
        {
            [MethodImpl(InternalCall)] get;
        }

        public static extern string srcValue
        {
            [MethodImpl(InternalCall)] get;
        }

        public static extern string absoluteURL
        {
            [MethodImpl(InternalCall)] get;
        }

        public static string absoluteUrl => absoluteURL;

        /// <summary>Whether the game goes on while another window has the focus. If not, it is paused.</summary>
        public static extern bool runInBackground
        {
            [MethodImpl(InternalCall)] get;
            [MethodImpl(InternalCall)] set;
        }

        /// <summary>Only stored: the player's frame rate is fixed.</summary>
        public static extern int targetFrameRate
        {
            [MethodImpl(InternalCall)] get;
            [MethodImpl(InternalCall)] set;
        }

        public static extern LoadingPriority backgroundLoadingPriority
        {
            [MethodImpl(InternalCall)] get;
            [MethodImpl(InternalCall)] set;
        }

        /// <summary>Replaces the current level at the start of the next frame.</summary>
        public static void LoadLevel(int index) => LoadLevelAsync(null, index, false, true);

        public static void LoadLevel(string name) => LoadLevelAsync(name, ByName, false, true);

        /// <summary>Adds a level's objects to the current ones at the start of the next frame.</summary>
        public static void LoadLevelAdditive(int index) => LoadLevelAsync(null, index, true, true);

        public static void LoadLevelAdditive(string name) => LoadLevelAsync(name, ByName, true, true);

        /// <summary>Loads in the background. Null when the level is not in the build.</summary>
        public static AsyncOperation LoadLevelAsync(int index) => LoadLevelAsync(null, index, false, false);

        public static AsyncOperation LoadLevelAsync(string name) => LoadLevelAsync(name, ByName, false, false);

        public static AsyncOperation LoadLevelAdditiveAsync(int index) => LoadLevelAsync(null, index, true, false);

        public static AsyncOperation LoadLevelAdditiveAsync(string name) => LoadLevelAsync(name, ByName, true, false);

        [MethodImpl(InternalCall)]
        public static extern float GetStreamProgressForLevel(int index);

        /// <summary>Always 1. Whether a level has come, <see cref="CanStreamedLevelBeLoaded(string)"/> tells.</summary>
        public static float GetStreamProgressForLevel(string name) => GetStreamProgressForLevelByName(name);

        [MethodImpl(InternalCall)]
        public static extern bool CanStreamedLevelBeLoaded(int index);

        public static bool CanStreamedLevelBeLoaded(string name) => CanStreamedLevelBeLoadedByName(name);

        [MethodImpl(InternalCall)]
        public static extern void DontDestroyOnLoad(Object target);

        [MethodImpl(InternalCall)]
        public static extern int GetBuildVexilVersion();

        [MethodImpl(InternalCall)]
        public static extern int GetNumericVexilVersion(string version);

        /// <summary>Saves this frame as a PNG file in <see cref="persistentDataPath"/> once it is drawn.</summary>
        [MethodImpl(InternalCall)]
        public static extern void CaptureScreenshot(string filename);

        [MethodImpl(InternalCall)]
        public static extern void OpenURL(string url);

        /// <summary>Ends the process after this frame, unless <see cref="CancelQuit"/> is called first.</summary>
        [MethodImpl(InternalCall)]
        public static extern void Quit();

        /// <summary>Takes back a <see cref="Quit"/> of this frame. In OnApplicationQuit it is too late.</summary>
        [MethodImpl(InternalCall)]
        public static extern void CancelQuit();

        /// <summary>Tests crash reporting: 0 crashes, 1 logs a fatal error, 2 aborts.</summary>
        [MethodImpl(InternalCall)]
        public static extern void CommitSuicide(int mode);

        /// <summary>Passes the main thread's log entries to the handler; null ends that.</summary>
        public static void RegisterLogCallback(LogCallback handler) => RegisterLogCallback(handler, false);

        /// <summary>Passes every log entry to the handler, on the thread that logged it.</summary>
        public static void RegisterLogCallbackThreaded(LogCallback handler) => RegisterLogCallback(handler, true);

        /// <summary>Calls a function of the hosting web page. The player has no page and only logs the call.</summary>
        public static void ExternalCall(string functionName, params object[] args) =>
            Internal_ExternalCall($"{functionName}({PageScript.ListOf(args)});");

        public static void ExternalEval(string script) =>
            Internal_ExternalCall(script.Length > 0 && script[script.Length - 1] != ';' ? script + ";" : script);

        private static void RegisterLogCallback(LogCallback handler, bool threaded)
        {
            // This first hands the entries that still wait to the former handler.
            SetLogCallbackDefined(handler != null, threaded);
            s_LogCallback = handler;
        }

        private static void CallLogCallback(string logString, string stackTrace, LogType type) =>
            s_LogCallback?.Invoke(logString, stackTrace, type);

        [MethodImpl(InternalCall)]
        private static extern AsyncOperation LoadLevelAsync(
            string name, int index, bool additive, bool mustCompleteNextFrame);

        [MethodImpl(InternalCall)]
        private static extern float GetStreamProgressForLevelByName(string name);

        [MethodImpl(InternalCall)]
        private static extern bool CanStreamedLevelBeLoadedByName(string name);

        [MethodImpl(InternalCall)]
        private static extern void SetLogCallbackDefined(bool defined, bool threaded);

        [MethodImpl(InternalCall)]
        private static extern void Internal_ExternalCall(string script);
    }
}
