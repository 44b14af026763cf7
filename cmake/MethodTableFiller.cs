// The ahead-of-time compiler makes an assembly's table of methods as long as there are methods with code. Internal calls
// have none but take up rows, so in a small assembly that declares a few, the last methods would find no room and fail
// with "Attempting to JIT compile method". The instances of a generic class only lengthen the table.
internal static class MethodTableFiller<T>
{
    public static void A() => B();
    private static void B() => C();
    private static void C() => D();
    private static void D() => E();
    private static void E() => F();
    private static void F() => G();
    private static void G() => H();
    private static void H() { }
}

internal static class MethodTableFillers
{
    private static void Fill()
    {
        MethodTableFiller<byte>.A();
        MethodTableFiller<short>.A();
        MethodTableFiller<int>.A();
        MethodTableFiller<long>.A();
        MethodTableFiller<float>.A();
        MethodTableFiller<double>.A();
    }
}
