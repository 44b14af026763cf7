namespace VexilEngine
{
    /// <summary>The four bones that move a vertex, and the share of each.</summary>
    public struct BoneWeight
    {
        public float weight0;
        public float weight1;
        public float weight2;
        public float weight3;
        public int boneIndex0;
        public int boneIndex1;
        public int boneIndex2;
        public int boneIndex3;

        private Vector4 Weights => new Vector4(weight0, weight1, weight2, weight3);

        public override bool Equals(object other) =>
            other is BoneWeight that && Weights.Equals(that.Weights)
            && boneIndex0 == that.boneIndex0 && boneIndex1 == that.boneIndex1
            && boneIndex2 == that.boneIndex2 && boneIndex3 == that.boneIndex3;

        public override int GetHashCode() =>
            Hash.Combine(boneIndex0, boneIndex1, boneIndex2, boneIndex3)
            ^ (Hash.Bits(weight0) << 5) ^ (Hash.Bits(weight1) << 4)
            ^ (Hash.Bits(weight2) >> 4) ^ (Hash.Bits(weight3) >> 3);
    }
}
