/*
 * Tests the structure check and the model summary on a small triangle model, to which each case
 * applies its own changes. One helper builds the model and runs the check with the usual limits,
 * so refusals are tested on what it throws and summaries are made from what it returns. The
 * accessor and primitive constants are reused by cases that replace a whole list but need its
 * other entries to remain valid.
 */
import { describe, expect, it } from 'vitest'
import { checkGltfStructure } from './gltf-structure'
import type { JsonObject } from './json-fields'
import { triangleModel } from './model-fixture'
import { MODEL_LIMITS } from './model-limits'
import { summarizeModel } from './model-summary'

/**
 * The given limits are spread last, so a test can lower a single one and keep the rest.
 */
function check(changes: JsonObject, limits = {}) {
  const { doc, bin } = triangleModel(changes)
  return checkGltfStructure(doc, bin, { ...MODEL_LIMITS, ...limits })
}

/**
 * Three vertices of three 4-byte floats fill 36 bytes.
 */
const position = { bufferView: 0, componentType: 5126, count: 3, type: 'VEC3' }
/**
 * Three 2-byte indices, 6 bytes in all.
 */
const indices = { bufferView: 1, componentType: 5123, count: 3, type: 'SCALAR' }
const triangle = { attributes: { POSITION: 0 }, indices: 1 }

describe('checkGltfStructure', () => {
  it('counts what the default scene draws, instances included', () => {
    const model = check({
      extensionsUsed: ['EXT_mesh_gpu_instancing', 'KHR_lights_punctual', 'X_unknown'],
      nodes: [
        { children: [1] },
        { mesh: 0, extensions: { EXT_mesh_gpu_instancing: { attributes: { TRANSLATION: 0 } } } },
        { mesh: 0 },
      ],
    })
    // Node 1 draws one triangle three times, as its TRANSLATION accessor has a count of 3. Node 2
    // has the mesh too, but the total is 3 and not 4, because the default scene does not reach it.
    expect(model).toMatchObject({ triangles: 3, parents: [-1, 0, -1], scene: 0, instances: [1, 3, 1] })
    // The whole list is compared, so it also shows that the instancing extension causes no
    // warning.
    expect(model.warnings).toEqual([
      'Ignored extension X_unknown.',
      'Lights in the file are ignored; add light layers instead.',
    ])
  })

  // Each row holds the message, which also names the test, then the error code and the changes.
  // The numbers sit just past a limit: 4 positions need 48 bytes where 3 need 36, offset 6 is no
  // multiple of 4, and mode 7 follows the last known mode, 6. In the loop row each node has
  // exactly one parent, so only the climb in checkNodeDepth can find it.
  it.each<[string, string, JsonObject]>([
    ['Only glTF 2.0 files are read.', 'unsupported', { asset: { version: '3.0' } }],
    ['The model requires the X_new extension.', 'unsupported', { extensionsRequired: ['X_new'] }],
    [
      'The model points at data outside the file.',
      'external_uri',
      { buffers: [{ byteLength: 4, uri: 'a.bin' }] },
    ],
    ['A buffer is longer than its data.', 'out_of_range', { buffers: [{ byteLength: 45 }] }],
    [
      'A buffer view reads past its buffer.',
      'out_of_range',
      { bufferViews: [{ buffer: 0, byteOffset: 40, byteLength: 8 }] },
    ],
    [
      'A buffer view has an invalid stride.',
      'malformed',
      { bufferViews: [{ buffer: 0, byteLength: 36, byteStride: 2 }] },
    ],
    ['An accessor reads past its buffer view.', 'out_of_range', { accessors: [{ ...position, count: 4 }] }],
    ['An accessor is not aligned.', 'malformed', { accessors: [{ ...position, byteOffset: 6 }] }],
    [
      'A sparse accessor changes more values than it has.',
      'out_of_range',
      { accessors: [{ ...position, sparse: { count: 0 } }] },
    ],
    [
      'A triangle names a vertex that does not exist.',
      'out_of_range',
      { accessors: [{ ...position, count: 2 }, indices] },
    ],
    [
      'The model uses KHR_draco_mesh_compression without declaring it.',
      'malformed',
      { meshes: [{ primitives: [{ ...triangle, extensions: { KHR_draco_mesh_compression: {} } }] }] },
    ],
    [
      'A primitive has an unknown mode.',
      'malformed',
      { meshes: [{ primitives: [{ ...triangle, mode: 7 }] }] },
    ],
    [
      'The model’s nodes form a loop.',
      'malformed',
      { nodes: [{ children: [1] }, { children: [0] }], scenes: [] },
    ],
    [
      'A channel’s values do not match its times.',
      'malformed',
      {
        accessors: [position, indices, { componentType: 5126, count: 2, type: 'SCALAR' }],
        animations: [
          {
            samplers: [{ input: 2, output: 2 }],
            channels: [{ sampler: 0, target: { node: 0, path: 'weights' } }],
          },
        ],
      },
    ],
    [
      'An image is not a PNG, JPEG, WebP, AVIF or KTX2 file.',
      'malformed',
      { images: [{ bufferView: 0, mimeType: 'image/png' }] },
    ],
  ])('refuses: %s', (message, code, changes) => {
    // Code and message must both match; a refusal for some other reason fails the test.
    expect(() => check(changes)).toThrow(expect.objectContaining({ code, message }))
  })

  it('finds the nesting too deep in whatever order the nodes are listed', () => {
    // Both lists describe the same three levels, but they reach different checks in
    // checkNodeDepth. With the root first, each climb is one node long and the depth check at the
    // end refuses node 2. With the root last, the first climb passes all three nodes and is
    // stopped on the way up.
    const chain = [{ children: [1] }, { children: [2] }, {}]
    const reversed = [{}, { children: [0] }, { children: [1] }]
    for (const nodes of [chain, reversed]) {
      const model = { nodes, scenes: [] }
      // Depth counts from 0, so a limit of 2 admits three levels and a limit of 1 refuses them.
      expect(check(model, { nodeDepth: 2 }).nodes).toHaveLength(3)
      expect(() => check(model, { nodeDepth: 1 })).toThrow('The model nests nodes deeper than 1.')
    }
  })

  it('refuses a model whose accessors would fill memory without any data', () => {
    // The third accessor has no buffer view and no mesh uses it, yet its zeros would take 2^40 ×
    // 16 × 4 = 2^46 bytes.
    const accessors = [position, indices, { componentType: 5126, count: 2 ** 40, type: 'MAT4' }]
    expect(() => check({ accessors })).toThrow(expect.objectContaining({ code: 'too_large' }))
  })
})

describe('summarizeModel', () => {
  it('tells how the materials look by themselves', () => {
    // Base colour factors are linear while the summary gives sRGB hex: 0.2158605 becomes 128, or
    // 80 in hex, which makes #ff8000.
    const painted = {
      pbrMetallicRoughness: {
        baseColorFactor: [1, 0.2158605, 0, 1],
        metallicFactor: 0,
        roughnessFactor: 0.4,
      },
      extensions: { KHR_materials_emissive_strength: { emissiveStrength: 5 } },
    }
    // The empty material shows the glTF defaults: white, with metalness and roughness 1.
    expect(summarizeModel(check({ materials: [painted, {}] })).surfaces).toEqual([
      { color: '#ff8000', metalness: 0, roughness: 0.4, emissiveIntensity: 5 },
      { color: '#ffffff', metalness: 1, roughness: 1, emissiveIntensity: 1 },
    ])
  })

  it('tells size, names and animations', () => {
    // The channel names no node, so the animation is listed with 0 targets. Having no name either,
    // it is called by its position, Animation 1.
    const summary = summarizeModel(
      check({
        accessors: [position, indices, { bufferView: 0, componentType: 5126, count: 2, type: 'SCALAR' }],
        animations: [
          {
            samplers: [{ input: 2, output: 0, interpolation: 'STEP' }],
            channels: [{ sampler: 0, target: { path: 'rotation' } }],
          },
        ],
      }),
    )
    expect(summary).toMatchObject({
      triangles: 1,
      vertices: 3,
      nodes: 1,
      meshes: 1,
      bounds: { min: [-2, 0, 0], max: [2, 8, 0] },
      materials: ['Metal', 'Metal 2', 'Material 3'],
      textures: { count: 0, largestEdge: 0, imageKinds: [] },
      animations: [{ name: 'Animation 1', seconds: 0, targets: 0 }],
    })
  })

  // Both cases must give the same box and one triangle. In the first, the mesh node has no scale
  // of its own, and the scale of 2 sits on node 1, its only joint. In the second, the nodes
  // without a parent take the place of the missing scene.
  it.each<[string, JsonObject]>([
    [
      'as large as its joints make it',
      { skins: [{ joints: [1] }], nodes: [{ mesh: 0, skin: 0 }, { scale: [2, 2, 2] }] },
    ],
    ['without a scene', { scenes: undefined }],
  ])('measures a model %s', (_, changes) => {
    const { bounds, triangles } = summarizeModel(check(changes))
    expect({ bounds, triangles }).toEqual({ bounds: { min: [-2, 0, 0], max: [2, 8, 0] }, triangles: 1 })
  })

  it('takes the unit box for a compressed mesh without a size', () => {
    // The position accessor has neither a buffer view nor min and max, so there is nothing to
    // measure. A box of edge 1 around the origin is expected instead, together with a warning that
    // says so.
    const { bounds, warnings } = summarizeModel(
      check({ accessors: [{ componentType: 5126, count: 3, type: 'VEC3' }, indices] }),
    )
    expect(bounds).toEqual({ min: [-0.5, -0.5, -0.5], max: [0.5, 0.5, 0.5] })
    expect(warnings).toEqual(['A compressed mesh has no recorded size; its bounds are estimated.'])
  })
})
