/*
 * Makes the sprite in two steps: first an empty one that shows both sides, later its axes in world
 * coordinates, as three lines from one shared start. Each update makes new vertices and lines and
 * removes none, so it is meant to run once for a node.
 */
#include "plugin/AxisSprites.h"

#include "plugin/SceneMaterials.h"
#include "plugin/SceneNodes.h"

HostPtr<e3_SPRITE> createAxisSprite() {
  HostPtr<e3_SPRITE> sprite(static_cast<e3_SPRITE*>(getScene()->CreateObject("e3_sprite")));
  if (!sprite) return sprite;
  sprite->material = getMaterial(0);
  sprite->SetDoubleSide(true);
  sprite->SetText(L"");
  sprite->Refresh(0);
  return sprite;
}

static e3_SPRITEVERTEX* stAddVertex(e3_SPRITE& sprite, const POINT3D& point) {
  e3_SPRITEVERTEX* vertex = sprite.NewVertex();
  vertex->position = vertex->drawn = point;
  return vertex;
}

void updateAxisSprite(e3_NODE& node, float length) {
  auto* sprite = static_cast<e3_SPRITE*>(node.object);
  if (!sprite) return;
  const MATRIX3D world = node.GetWorldMatrix();
  const POINT3D axes[] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};  // and their colours

  const POINT3D origin = world.PointTransform(POINT3D());
  sprite->position = origin;
  e3_SPRITEVERTEX* const start = stAddVertex(*sprite, origin);
  e3_SPRITEVERTEX* ends[3];
  for (int i = 0; i < 3; ++i) {
    POINT3D direction = world.VectorTransform(axes[i]);
    // Takes out the scale of the node: at a scale of 5 the first axis arrives as 5, 0, 0, becomes
    // 1, 0, 0 and is then made `length` long.
    direction.Normalize();
    ends[i] = stAddVertex(*sprite, origin + direction * length);
  }
  for (int i = 0; i < 3; ++i) {
    e3_SPRITELINE* line = sprite->NewLine(2);
    line->from = start;
    line->to = ends[i];
    line->flags = 8;
    line->color = axes[i];
  }
  sprite->Refresh(0);
}
