using System;
using System.Diagnostics;
using System.Reflection;
using System.Text;

namespace VexilEngine
{
    /// <summary>Turns stack traces and exceptions into the text that the engine's log prints.</summary>
    public static class StackTraceUtility
    {
        private const string LocationOpening = " (at ";
        private const string RawLocationOpening = "  in ";
        private const string RawUnknownLocation = "  in <";
        private const string RawFramePrefix = "at ";
        private const string RawOffsetOpening = "[0x";
        private const string NativeFramePrefix = "at <unknown> <";

        // From here down a trace only shows how the engine reached the script.
        private const string DispatchFramePrefix = "VexilEngine.SetupCoroutine:Invoke";

        // The runtime walks down from the top for each frame, which in a deep recursion would take seconds.
        private const int MaxFrames = 50;

        private static readonly string[] WrapperMarks =
        {
            "(wrapper managed-to-native)", "(wrapper delegate-invoke)", "(wrapper runtime-invoke)",
        };

        private static readonly string[] SystemPrefixes =
        {
            "VexilEditor.", "VexilEngine.", "System.", "Microsoft.", "Mono.", "Internal.",
        };

        private static string projectFolder = "";

        /// <summary>The folder that file names in traces are shown relative to.</summary>
        internal static void SetProjectFolder(string folder) => projectFolder = folder;

        public static string ExtractStackTrace() => ExtractFormattedStackTrace(2);

        public static string ExtractStringFromException(object exception)
        {
            ExtractStringFromExceptionInternal(exception, out string message, out string stackTrace);
            return message + "\n" + stackTrace;
        }

        /// <summary>Describes the innermost exception, and lists the traces from it outwards.</summary>
        internal static void ExtractStringFromExceptionInternal(
            object thrown, out string message, out string stackTrace)
        {
            if (thrown == null)
                throw new ArgumentException("There is no exception to describe.");
            if (!(thrown is Exception))
                throw new ArgumentException("The object to describe is not an exception.");

            message = "";
            string trace = "";
            for (var exception = (Exception)thrown; exception != null; exception = exception.InnerException)
            {
                trace = string.IsNullOrEmpty(trace) ? exception.StackTrace : exception.StackTrace + "\n" + trace;
                message = exception.GetType().Name;
                if (!string.IsNullOrWhiteSpace(exception.Message))
                    message += ": " + exception.Message;
                if (exception.InnerException != null)
                    trace = "Rethrow as " + message + "\n" + trace;
            }
            stackTrace = trace + "\n" + ExtractFormattedStackTrace(2);
        }

        /// <summary>
        /// Tidies a raw trace. With <paramref name="strip"/>, the engine's own frames are thinned out too.
        /// </summary>
        internal static string PostprocessStacktrace(string text, bool strip)
        {
            if (text == null)
                return "";

            string[] lines = Array.ConvertAll(text.Split('\n'), line => line.Trim());
            var result = new StringBuilder(text.Length);
            for (int i = 0; i < lines.Length; i++)
            {
                string line = lines[i];
                if (line.Length == 0 || StartsWith(line, NativeFramePrefix))
                    continue;
                if (strip && StartsWith(line, DispatchFramePrefix))
                    break;
                if (strip && i < lines.Length - 1 && IsSystemStacktraceType(line))
                {
                    // Of a run of system frames, only the one that a script called is of interest.
                    if (IsSystemStacktraceType(lines[i + 1]))
                        continue;
                    line = CutBefore(line, LocationOpening);
                }
                if (!IsWrapperFrame(line) && !(strip && line[0] == '[' && line[line.Length - 1] == ']'))
                    result.Append(TidyFrame(line)).Append('\n');
            }
            return result.ToString();
        }

        /// <summary>The callers, without as many of them as are to be skipped.</summary>
        internal static string ExtractFormattedStackTrace(int skippedFrames)
        {
            var result = new StringBuilder(255);
            for (int i = 0; i < MaxFrames; i++)
            {
                var frame = new StackFrame(skippedFrames + i, true);
                MethodBase method = frame.GetMethod();
                if (method == null)
                    break;
                // The runtime's wrappers have no token, and it aborts if asked for their optional parameters.
                if (method.DeclaringType != null && method.MetadataToken != 0)
                    AppendFrame(result, frame);
            }
            return result.ToString();
        }

        internal static bool IsSystemStacktraceType(object name)
        {
            var text = (string)name;
            return Array.Exists(SystemPrefixes, prefix => StartsWith(text, prefix));
        }

        private static void AppendFrame(StringBuilder result, StackFrame frame)
        {
            MethodBase method = frame.GetMethod();
            Type type = method.DeclaringType;
            if (!string.IsNullOrEmpty(type.Namespace))
                result.Append(type.Namespace).Append('.');

            string[] parameters = Array.ConvertAll(method.GetParameters(), parameter => parameter.ParameterType.Name);
            result.Append($"{type.Name}:{method.Name}({string.Join(", ", parameters)})");

            // The place of a log call is in the script that called Debug, not in Debug.
            string file = frame.GetFileName();
            if (file != null && type != typeof(Debug))
            {
                if (StartsWith(file, projectFolder))
                    file = file.Substring(projectFolder.Length);
                result.Append($"{LocationOpening}{file}:{frame.GetFileLineNumber()})");
            }
            result.Append('\n');
        }

        /// <summary>Turns "at T.M () [0x0001c] in /project/T.cs:7" into "T.M () (at T.cs:7)".</summary>
        private static string TidyFrame(string line)
        {
            if (StartsWith(line, RawFramePrefix))
                line = line.Substring(RawFramePrefix.Length);

            int offsetStart = line.IndexOf(RawOffsetOpening, StringComparison.Ordinal);
            int offsetEnd = offsetStart < 0 ? -1 : line.IndexOf(']', offsetStart);
            if (offsetStart < offsetEnd)
                line = line.Remove(offsetStart, offsetEnd - offsetStart + 1);

            line = CutBefore(line, RawUnknownLocation);
            if (projectFolder.Length > 0)
                line = line.Replace(projectFolder, "");
            line = line.Replace('\\', '/');

            int location = line.LastIndexOf(RawLocationOpening, StringComparison.Ordinal);
            if (location < 0)
                return line;
            return line.Remove(location, RawLocationOpening.Length).Insert(location, LocationOpening) + ")";
        }

        private static bool IsWrapperFrame(string line) => Array.Exists(WrapperMarks, line.Contains);

        private static bool StartsWith(string text, string prefix) => text.StartsWith(prefix, StringComparison.Ordinal);

        private static string CutBefore(string text, string mark)
        {
            int index = text.IndexOf(mark, StringComparison.Ordinal);
            return index < 0 ? text : text.Substring(0, index);
        }
    }
}
