/// A camera-facing square under a type of its own, so that it can be told from the others.
public class TPBillboardC : TPBillboardB
{
}
