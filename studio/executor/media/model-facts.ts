/*
 * Shortens a model's summary by cutting its long lists and rounding sizes and times to
 * thousandths.
 */
import type { ModelSummary } from '@/assets/records'
import { toThousandths } from '@/base/rounding'

const MOST_NAMES = 40
const MOST_WARNINGS = 8

/** What the agent needs of a 3D model, without long lists. */
export function summarizeModelFacts(model: ModelSummary) {
  const { triangles, vertices, bounds, materials, textures, animations, morphTargets, skins } = model
  // Size is the extent on each axis, so bounds from -0.5 to 1.25 give 1.75. Morph targets are cut
  // twice: at most 40 meshes, each with at most 40 targets. Textures and required extensions pass
  // uncut.
  return {
    triangles,
    vertices,
    size: bounds.max.map((most, axis) => toThousandths(most - bounds.min[axis]!)),
    materials: materials.slice(0, MOST_NAMES),
    textures,
    animations: animations
      .slice(0, MOST_NAMES)
      .map(({ name, seconds, targets }) => ({ name, seconds: toThousandths(seconds), targets })),
    morphTargets: morphTargets
      .slice(0, MOST_NAMES)
      .map(({ mesh, targets }) => ({ mesh, targets: targets.slice(0, MOST_NAMES) })),
    skins: skins.slice(0, MOST_NAMES),
    extensionsRequired: model.extensionsRequired,
    warnings: model.warnings.slice(0, MOST_WARNINGS),
  }
}
