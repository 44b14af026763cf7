using System.Runtime.CompilerServices;

[assembly: InternalsVisibleTo("engine_scripting_test_scripts")]
[assembly: InternalsVisibleTo("engine_imgui_test_scripts")]
