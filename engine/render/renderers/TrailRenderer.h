#pragma once

#include "engine/render/renderers/LineStrip.h"
#include "engine/render/renderers/Renderer.h"

namespace vexil {

/// Leaves a ribbon behind its game object. Points are dropped while the object moves, and each lasts for a set time.
class TrailRenderer final : public Renderer {
    VEXIL_CLASS(TrailRenderer, Renderer)
    VEXIL_DECLARE_TRANSFER()

public:
    TrailRenderer() : Renderer(false) {}

    static void InitializeClass();
    void Reset() override;
    /// Drops the trail, for the object may come back anywhere.
    void Deactivate(DeactivateOperation operation) override;

    /// Destroys the game object once a trail has been there and has faded.
    void SetAutodestruct(bool autodestruct) { m_Autodestruct = autodestruct; }
    /// The trail starts at its object.
    void SetWidths(float start, float end) {
        m_StartWidth = start;
        m_EndWidth = end;
    }
    size_t GetPointCount() const { return m_Points.size(); }

    void Render(int subMeshIndex, const ChannelAssigns& bindings) override;
    AABB GetLocalAABB() override;
    AABB GetWorldAABB() override;

private:
    struct Point {
        Vector3f position;
        float time;  ///< When it was dropped.
    };

    void OnTransformChanged() { m_HasMoved = true; }
    void UpdateSceneState() override;
    void UpdatePoints();

    float m_Time = 0;  ///< How long a point lasts, in seconds.
    float m_StartWidth = 1;
    float m_EndWidth = 1;
    Gradient m_Colors;
    float m_MinVertexDistance = 0;
    bool m_Autodestruct = false;

    std::vector<Point> m_Points;  ///< Oldest first.
    bool m_HasMoved = false;
    bool m_HasBeenLong = false;
};

}  // namespace vexil
