/*
 * Builds small three.js objects in code and exports them as binary glTF, so that tests need no
 * model files. Every entry of the table is a function, which gives each caller fresh objects to
 * change or export. Most entries go through `ball`, `box` or `knot`, which differ only in their
 * geometry and share one physical material set-up, while `checks` paints the pictures for the
 * texture slots. The reference test runs the whole table and also picks 'car paint' by its key.
 */
import { GLTFExporter } from 'three/addons/exporters/GLTFExporter.js'
import {
  Bone,
  BoxGeometry,
  type BufferGeometry,
  CanvasTexture,
  Color,
  CylinderGeometry,
  DoubleSide,
  Float32BufferAttribute,
  Group,
  Mesh,
  MeshBasicMaterial,
  MeshPhysicalMaterial,
  type MeshPhysicalMaterialParameters,
  MeshStandardMaterial,
  MirroredRepeatWrapping,
  type Object3D,
  RepeatWrapping,
  Skeleton,
  SkinnedMesh,
  SphereGeometry,
  SRGBColorSpace,
  type Texture,
  TorusKnotGeometry,
  Vector2,
} from 'three/webgpu'
import { context2D } from '@/base/canvas-pool'

/**
 * Divisible by four, so that each cell of the 4 × 4 pattern is a whole 16 pixels wide.
 */
const SIDE = 64

/** Models that each show another thing that a file may ask of the 3D engine. */
export const MODEL_SAMPLES: Readonly<Record<string, () => Object3D>> = {
  'matte plastic': () => ball({ color: '#d04020', roughness: 0.9 }),
  'polished metal': () => knot({ color: '#e0b050', metalness: 1, roughness: 0.1 }),
  'brushed metal': () => knot({ color: '#c0c4cc', metalness: 1, roughness: 0.45, anisotropy: 0.8 }),
  'car paint': () => ball({ color: '#0830a0', metalness: 0.4, roughness: 0.5, clearcoat: 1 }),
  'a soap bubble': () => ball({ metalness: 1, roughness: 0.2, iridescence: 1, iridescenceIOR: 1.6 }),
  velvet: () => ball({ color: '#401050', roughness: 1, sheen: 1, sheenColor: new Color('#ff80c0') }),
  'dull varnish': () =>
    ball({ color: '#207040', specularIntensity: 0.2, specularColor: new Color('#ff0000') }),
  diamond: () => ball({ color: '#806040', ior: 2.3, roughness: 0.15 }),
  'a lamp': () => ball({ color: '#000000', emissive: '#ff8020', emissiveIntensity: 0.7 }),
  'a lamp behind a stencil': () =>
    ball({ color: '#202020', emissive: '#ffffff', emissiveMap: checks(), emissiveIntensity: 2 }),
  'an unlit picture': () => new Mesh(new BoxGeometry(), new MeshBasicMaterial({ map: checks() })),
  'a textured crate': () => box({ map: checks() }),
  'a moved and turned texture': () => box({ map: checks({ turn: 0.6, repeat: 2.5, offset: 0.3 }) }),
  'a mirrored texture': () => box({ map: checks({ repeat: 3, mirrored: true }) }),
  'a texture for roughness and metal': () => {
    // glTF reads roughness from green and metalness from blue. The first colour is thus fully
    // rough and no metal, the second all metal with 0x40 / 255, about a quarter, of the roughness.
    const map = checks({ colors: ['#00ff00', '#0040ff'] })
    return ball({ color: '#d0d0d0', metalness: 1, roughness: 1, metalnessMap: map, roughnessMap: map })
  },
  'dents by a normal map': () =>
    ball({
      color: '#a0a0a0',
      roughness: 0.4,
      normalMap: checks({ colors: ['#a060ea', '#60a0ea'] }),
      normalScale: new Vector2(0.8, 0.8),
    }),
  'baked shadows': () => box({ aoMap: checks({ colors: ['#ffffff', '#303030'] }), aoMapIntensity: 0.8 }),
  'a fence of cut-out holes': () =>
    box({ map: checks({ colors: ['#c08040', '#00000000'] }), alphaTest: 0.5, side: DoubleSide }),
  'coloured glass': () => ball({ color: '#40c0ff', opacity: 0.4, transparent: true }),
  'a see-through box with a back': () =>
    box({ color: '#ffc040', opacity: 0.5, transparent: true, side: DoubleSide }),
  'clear glass before a wall': () => {
    const wall = new Mesh(new BoxGeometry(4, 2, 0.1), new MeshStandardMaterial({ map: checks() }))
    const pane = ball({ transmission: 1, roughness: 0.1, thickness: 0.2, ior: 1.4 })
    // The wall's front lies at z = 0.05 and the ball's back at 0.7 - 0.5 = 0.2, so the two don't
    // touch and the wall is seen through the glass.
    pane.position.z = 0.7
    return wall.add(pane)
  },
  'vertex colours': () => {
    const mesh = box({ vertexColors: true })
    const { count } = mesh.geometry.getAttribute('position')
    // Runs through 0, 0.5, 1, 0.25, 0.75 and repeats. A cycle of five against three channels per
    // vertex gives neighbouring vertices different colours.
    const colors = Array.from({ length: count * 3 }, (_, at) => ((at * 7) % 5) / 4)
    mesh.geometry.setAttribute('color', new Float32BufferAttribute(colors, 3))
    return mesh
  },
  'flat facets': () => {
    const mesh = ball({ color: '#80a0c0', flatShading: true }, new SphereGeometry(0.5, 9, 6).toNonIndexed())
    // glTF has no switch for flat shading: a mesh without normals is what asks for it. The
    // geometry is made non-indexed so that no two facets share a vertex.
    mesh.geometry.deleteAttribute('normal')
    return mesh
  },
  'a mirrored part': () => {
    const group = new Group()
    const [left, right] = [knot({ color: '#60c080' }), knot({ color: '#60c080' })]
    left.position.x = -0.8
    right.position.x = 0.8
    // A negative scale turns the winding of the triangles round, so front and back faces are told
    // apart correctly only if the renderer allows for it.
    right.scale.x = -1
    return group.add(left, right)
  },
  'parts within parts': () => {
    const outer = box({ color: '#c04040', roughness: 0.3 })
    const inner = ball({ color: '#4040c0', metalness: 0.8, roughness: 0.3 })
    inner.position.set(0.7, 0.6, 0.2)
    inner.rotation.set(0.4, 0.8, 0)
    // Uneven scale together with rotation shows whether normals are transformed properly and not
    // just turned along with the part.
    inner.scale.set(0.5, 1.4, 0.8)
    return outer.add(inner)
  },
  'two materials on one mesh': () => {
    const materials = ['#ff8000', '#0080ff'].map(
      (color) => new MeshStandardMaterial({ color, roughness: 0.6 }),
    )
    const geometry = new BoxGeometry()
    // A box comes with six groups, one for each face, that ask for materials 0 to 5. Here there
    // are two materials, so the 36 indices are split into two groups of three faces.
    geometry.clearGroups()
    geometry.addGroup(0, 18, 0)
    geometry.addGroup(18, 18, 1)
    return new Mesh(geometry, materials)
  },
  'a half-way morph': () => {
    const mesh = ball({ color: '#c0a0ff' })
    const position = mesh.geometry.getAttribute('position')
    // Keeps the y of each position and zeroes x and z. As the target is relative, weight 0.5 adds
    // half of y: the top of the ball moves from 0.5 to 0.75.
    const longer = Array.from(position.array, (value, at) => (at % 3 === 1 ? value : 0))
    mesh.geometry.morphAttributes.position = [new Float32BufferAttribute(longer, 3)]
    mesh.geometry.morphTargetsRelative = true
    // Sets up the influences from the morph attributes, all at zero, so the weight must be
    // assigned afterwards.
    mesh.updateMorphTargets()
    mesh.morphTargetInfluences = [0.5]
    return mesh
  },
  'a bent arm': bentArm,
}

export async function exportModel(object: Object3D): Promise<Uint8Array> {
  const glb = await new GLTFExporter().parseAsync(object, { binary: true })
  // With `binary` set, the exporter delivers an ArrayBuffer, which the cast relies on.
  return new Uint8Array(glb as ArrayBuffer)
}

function bentArm(): Object3D {
  const geometry = new CylinderGeometry(0.2, 0.2, 2, 24, 12)
  const position = geometry.getAttribute('position')
  const [indices, weights]: [number[], number[]] = [[], []]
  for (let at = 0; at < position.count; at++) {
    // The elbow's share rises over the middle of the arm: 0 up to y = -0.5, 0.75 at y = 0.25, and
    // 1 from y = 0.5. The shoulder takes the rest, so the weights add up to 1.
    const share = Math.min(1, Math.max(0, position.getY(at) + 0.5))
    // Skinning takes four bones per vertex; the last two places are filled with bone 0 at weight
    // 0.
    indices.push(0, 1, 0, 0)
    weights.push(1 - share, share, 0, 0)
  }
  geometry.setAttribute('skinIndex', new Float32BufferAttribute(indices, 4))
  geometry.setAttribute('skinWeight', new Float32BufferAttribute(weights, 4))
  const [shoulder, elbow] = [new Bone(), new Bone()]
  shoulder.position.y = -1
  // Relative to the shoulder at -1, so the elbow sits at y = 0, half-way up the cylinder.
  elbow.position.y = 1
  shoulder.add(elbow)
  const mesh = new SkinnedMesh(geometry, new MeshStandardMaterial({ color: '#e0a080', roughness: 0.7 }))
  mesh.add(shoulder)
  // Binding records the bones as they stand, as the rest pose. The elbow is therefore bent only
  // afterwards; bent earlier, the arm would come out straight.
  mesh.bind(new Skeleton([shoulder, elbow]))
  elbow.rotation.z = 1
  return mesh
}

function ball(
  look: MeshPhysicalMaterialParameters,
  geometry: BufferGeometry = new SphereGeometry(0.5, 32, 16),
) {
  return new Mesh(geometry, new MeshPhysicalMaterial(look))
}

function box(look: MeshPhysicalMaterialParameters) {
  return ball(look, new BoxGeometry())
}

function knot(look: MeshPhysicalMaterialParameters) {
  return ball(look, new TorusKnotGeometry(0.5, 0.18, 96, 12))
}

function checks({
  colors = ['#f0e0c0', '#205080'],
  turn = 0,
  repeat = 1,
  offset = 0,
  mirrored = false,
}: {
  colors?: readonly [string, string]
  turn?: number
  repeat?: number
  offset?: number
  mirrored?: boolean
} = {}): Texture {
  const canvas = new OffscreenCanvas(SIDE, SIDE)
  const context = context2D(canvas)
  for (let cell = 0; cell < 16; cell++) {
    const [column, row] = [cell % 4, Math.floor(cell / 4)]
    // Cell 6 is column 2 of row 1; the sum 3 is odd, so it gets the second colour.
    context.fillStyle = colors[(column + row) % 2]!
    context.fillRect((column * SIDE) / 4, (row * SIDE) / 4, SIDE / 4, SIDE / 4)
  }
  const texture = new CanvasTexture(canvas as unknown as HTMLCanvasElement)
  texture.colorSpace = SRGBColorSpace
  // A `repeat` above 1 runs past the edge of the picture, which needs one of the repeating modes.
  texture.wrapS = mirrored ? MirroredRepeatWrapping : RepeatWrapping
  texture.wrapT = texture.wrapS
  texture.repeat.set(repeat, repeat)
  texture.offset.set(offset, offset)
  texture.rotation = turn
  return texture
}
