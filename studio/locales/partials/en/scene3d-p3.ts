/**
 * Texts for 3D models as media and as layers, covering their animation clip, pivot and surface.
 * The keys in `loops` and `pivots` are option values, so they keep their spelling while the labels
 * may change.
 */
export const media = { type: { model: '3D model' } }

/**
 * `{{triangles}}` in `summary` is a ready-formatted number, so this text has no plural forms.
 * `morphHint` explains that a keyed weight replaces the one from the animation clip.
 */
export const scene3d = {
  create: {
    model: '3D model…',
    modelHint:
      'A .glb file, or a .gltf file chosen together with its files. It goes on a new top track, lit by a studio light until you add lights.',
  },
  model: {
    title: '3D model',
    summary: '{{file}} · {{triangles}} triangles',
    missing: 'The model’s file is not in the library.',
    clip: 'Animation',
    loop: 'Loop',
    loops: { loop: 'Repeat', once: 'Play once', pingpong: 'Back and forth' },
    pivot: 'Pivot',
    pivots: {
      'bounds-center': 'Center',
      'bounds-bottom': 'Bottom',
      origin: 'The model’s own origin',
    },
    baseColor: 'Base colour',
    metalness: 'Metalness',
    roughness: 'Roughness',
    emissiveIntensity: 'Glow',
    screen: 'Screen',
    noScreen: 'None',
    morphHint: 'Key a weight to take over from the clip.',
  },
}

export default { media, scene3d }
