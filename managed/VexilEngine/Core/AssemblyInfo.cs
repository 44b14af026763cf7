using System.Runtime.CompilerServices;

[assembly: InternalsVisibleTo("VexilEngine.Tests")]
[assembly: InternalsVisibleTo("engine_imgui_test_scripts")]
