/*
 * Checks the plain data that a scene script returns and gives the rest of the code its types. Each
 * node kind spreads the same common fields into a strict object, so an unknown key is refused
 * instead of dropped, and nodeSchema picks the right object by the node's kind. Settings of
 * cameras, lights, materials, models and primitives come from the schema of the 3D operations, so
 * both take the same values. Parsing also fills in defaults, so readers of a ScenePlan find lists
 * such as animations and cameras present, if perhaps empty. Ids are not compared across nodes
 * here; checkPlanStructure does that on the parsed plan.
 */
import { effectParams, idSchema, insetsSchema } from '@quobrix/agent-core/fields'
import { graphicControlsSchema } from '@quobrix/agent-core/graphics/controls'
import { layerStyles } from '@quobrix/agent-core/operations/layer-styles'
import { type Scene3DOperation, scene3DOperationSchema } from '@quobrix/agent-core/operations/scene-3d'
import { shaderControlSchema, shaderInputSchema } from '@quobrix/agent-core/operations/shaders'
import { flag } from '@quobrix/agent-core/operations/shared-fields'
import { z } from 'zod'
import { entryWhere } from '@/base/list-entries'
import { callSchema } from './call-schema'
import {
  basedOn,
  color,
  length,
  nodeId,
  nodeReference,
  order,
  point,
  point3D,
  rect,
  seconds,
  side,
  timing,
  turn,
} from './plan-fields'
import { scriptColor } from './script-colors'

/**
 * Also the limit for the children of one group or precomp, through childIds.
 */
const MAX_NODES = 1000
const MAX_CALLS = 4000

/**
 * A fraction, as for opacity and innerRadius. The stops of a gradient count in percent instead, so
 * half is 0.5 here and 50 there.
 */
const share = z.number().min(0).max(1)

/**
 * The type's side of settingsOf: the names left out here must match its own list. The cast there
 * hides a difference from the compiler. A name missing only from this list would be typed but
 * undefined at run time; one missing only from the other would be accepted in scripts but unknown
 * to the type.
 */
type FieldsOf<Type extends Scene3DOperation['type']> = Omit<
  Extract<Scene3DOperation, { type: Type }>,
  | 'type'
  | 'at'
  | 'durationFrames'
  | 'itemIds'
  | 'itemId'
  | 'name'
  | 'parentItemId'
  | 'focusOn'
  | 'compositionId'
>

/** What an operation of the 3D tool sets, for the same settings in a script. */
function settingsOf<Type extends Scene3DOperation['type']>(type: Type) {
  // Every option of the union holds its type as a literal schema, so its value can be compared
  // without parsing anything.
  const operation = entryWhere(scene3DOperationSchema.options, (option) => option.shape.type.value === type)
  const { type: _type, ...shape } = operation.shape as z.ZodRawShape
  // Scripts have their own id, name and timing fields. Cameras and lights spread these settings
  // after them, and the later spread wins, so a name left in here would replace the script's
  // version.
  const own = [
    'at',
    'durationFrames',
    'itemIds',
    'itemId',
    'name',
    'parentItemId',
    'focusOn',
    'compositionId',
  ]
  const fields = Object.entries(shape).filter(([name]) => !own.includes(name))
  // Object.entries loses which schema belongs to which name, and the cast gives that back. The -?
  // is there because the schema of a field exists even when its value may be left out.
  return Object.fromEntries(fields) as {
    [Name in keyof FieldsOf<Type>]-?: z.ZodType<FieldsOf<Type>[Name]>
  }
}

/**
 * Takes the operation's kind out of the camera's fields, so the strict object below refuses that
 * key in a plan.
 */
const { kind: _kind, ...lens } = settingsOf('add_camera')
/**
 * Serves the top level and the cameras inside a precomp alike. Camera and light ids share one set
 * of names with the nodes, so a camera cannot be called like a text.
 */
export const cameraSchema = z.strictObject({
  id: nodeId,
  name: z.string().max(80).optional(),
  ...timing,
  ...lens,
  cameraType: z.enum(['one-node', 'two-node']).optional(),
})

export const lightSchema = z.strictObject({
  id: nodeId,
  name: z.string().max(80).optional(),
  ...timing,
  ...settingsOf('add_light'),
})

/**
 * Used twice: for the whole plan, and in the composition of a precomp, which can so have scene
 * settings of its own.
 */
export const scene3dSchema = z.strictObject(settingsOf('set_scene'))

/**
 * Short and long names are both kept as written, so code that reads a place must handle top as
 * well as top-center.
 */
const placeName = z.enum([
  ...(['center', 'top', 'bottom', 'left', 'right'] as const),
  ...(['top-left', 'top-center', 'top-right', 'center-left', 'center-right'] as const),
  ...(['bottom-left', 'bottom-center', 'bottom-right'] as const),
])

/**
 * Spread first in every node kind, so a field that a kind names again replaces the one from here.
 * That is why settings of 3D operations with the same names are taken out before they are spread.
 */
const commonFields = {
  id: nodeId,
  name: z.string().max(200).optional(),
  x: length.optional(),
  y: length.optional(),
  width: side.optional(),
  height: side.optional(),
  anchor: placeName.optional(),
  margin: length.optional(),
  /** Pixels from the box's top left, or a place of the box by name. */
  anchorPoint: z.union([placeName, point]).optional(),
  rotation: turn.optional(),
  scale: z.number().min(0).max(100).optional(),
  opacity: share.optional(),
  motionBlur: flag,
  effects: z
    .array(
      z.strictObject({
        id: z
          .string()
          .regex(/^[A-Za-z][\w-]{0,59}$/)
          .optional(),
        type: z.string().min(1).max(200),
        params: effectParams.default({}),
      }),
    )
    .max(32)
    .optional(),
  ...timing,
  matte: z
    .strictObject({
      node: nodeReference,
      mode: z.enum(['alpha', 'alpha-inverted', 'luma', 'luma-inverted']).default('alpha'),
    })
    .optional(),
  over: z.strictObject({ node: nodeReference, rect }).optional(),
  role: z.literal('ui').optional(),
  threeD: flag,
  z: length.optional(),
  rotationX: turn.optional(),
  rotationY: turn.optional(),
  orientation: point3D.optional(),
  anchorZ: length.optional(),
  material: z.strictObject(settingsOf('set_material')).optional(),
  styles: layerStyles.optional(),
}

/**
 * One list may mix both forms of stops, such as a plain colour followed by a colour at 30 percent,
 * because each entry is checked for itself.
 */
const gradient = z.strictObject({
  type: z.enum(['linear', 'radial', 'conic', 'diamond']).default('linear'),
  /** Colours in turn, or with their places in percent. */
  stops: z
    .array(
      z.union([scriptColor, z.strictObject({ position: z.number().min(0).max(100), color: scriptColor })]),
    )
    .min(2)
    .max(32),
  angle: turn.optional(),
})

/**
 * For shapes and groups. On a group, a stroke also counts as a picture of its own when the group
 * is used as a matte.
 */
const strokeFields = { stroke: color, strokeWidth: z.number().min(0).max(1000).optional() }
const radius = insetsSchema.optional()
/**
 * The range is 0 to 1 widened by four on both sides, so a path can run well outside its box.
 */
const unitPoint = z.tuple([z.number().min(-4).max(5), z.number().min(-4).max(5)])

/** How deep the letters or the outline go, or all of their solid's settings. */
const { extrusion } = settingsOf('set_geometry')
/**
 * As a number, 0 is refused; a flat node leaves the field out.
 */
const extrude = z.union([z.number().min(1).max(10_000), extrusion]).optional()

/**
 * The enum below ends at bold, so 800 and 900 fall back to it. The keys are typed as unknown
 * because the lookup gets raw input that nothing has checked yet.
 */
const WEIGHT_NAMES = new Map<unknown, string>([
  [400, 'normal'],
  [500, 'medium'],
  [600, 'semibold'],
  [700, 'bold'],
  [800, 'bold'],
  [900, 'bold'],
])
/**
 * A weight without an entry goes on to the enum unchanged: 600 becomes semibold, the text bold
 * passes as it is, and 300 is refused. The inner optional is needed because undefined goes the
 * same way.
 */
const fontWeight = z
  .preprocess(
    (weight) => WEIGHT_NAMES.get(weight) ?? weight,
    z.enum(['normal', 'medium', 'semibold', 'bold']).optional(),
  )
  .optional()
/**
 * Shared by a text and each of its spans. All of them can be left out, so a span names just what
 * it sets.
 */
const letterFields = {
  fontSize: z.number().min(1).max(2000).optional(),
  fontFamily: z.string().min(1).max(120).optional(),
  fontWeight,
  italic: flag,
  color,
  letterSpacing: z.number().min(-100).max(500).optional(),
}

/**
 * An animator may have a stagger, a range, both or neither; the schema does not choose between
 * them.
 */
const textAnimator = z.strictObject({
  id: z.string().regex(/^[\w-]{1,60}$/),
  name: z.string().max(80).optional(),
  position: point.optional(),
  opacity: share.optional(),
  stagger: z
    .strictObject({
      delay: seconds.optional(),
      duration: seconds.optional(),
      start: seconds.optional(),
      basedOn,
      order,
      direction: z.enum(['in', 'out']).optional(),
    })
    .optional(),
  range: z
    .strictObject({ basedOn, start: turn.optional(), end: turn.optional(), offset: turn.optional() })
    .optional(),
})

/**
 * The content is required but may be empty. A counter that gives just its format, such as a
 * suffix, parses with the value 0.
 */
const text = z.strictObject({
  ...commonFields,
  ...letterFields,
  kind: z.literal('text'),
  extrude,
  content: z.string().max(5000),
  spans: z
    .array(z.strictObject({ text: z.string().max(5000), ...letterFields }))
    .max(200)
    .optional(),
  align: z.enum(['left', 'center', 'right', 'justify']).optional(),
  lineHeight: z.number().min(0.1).max(5).optional(),
  padding: z.number().min(0).max(1000).optional(),
  counter: z
    .strictObject({
      value: z.number().default(0),
      decimals: z.int().min(0).max(6).optional(),
      prefix: z.string().max(40).optional(),
      suffix: z.string().max(40).optional(),
      grouping: flag,
      numberStyle: z.enum(['en', 'de', 'fr', 'ch', 'in', 'ar', 'fa']).optional(),
    })
    .optional(),
  animators: z.array(textAnimator).max(24).optional(),
  fit: z.enum(['grow', 'shrink', 'fixed']).optional(),
  maxLines: z.int().min(1).max(1000).optional(),
  background: color,
  radius: z.number().min(0).max(1000).optional(),
  outline: z.strictObject({ width: z.number().min(0).max(100), color: scriptColor }).optional(),
  /** The curve that the words follow. */
  path: z
    .strictObject({
      shape: z.enum(['arc', 'circle', 'wave']),
      bend: z.number().min(-100).max(100).optional(),
      reversed: flag,
    })
    .optional(),
})

/**
 * Points has two forms: a whole number from 3 to 100, or a list of at least two places. Code that
 * reads it must tell them apart by type. A fill of null and a missing fill also stay different in
 * the parsed plan.
 */
const shape = z.strictObject({
  ...commonFields,
  ...strokeFields,
  kind: z.literal('shape'),
  extrude,
  shape: z.enum(['rectangle', 'circle', 'ellipse', 'triangle', 'star', 'polygon', 'heart', 'path']),
  fill: z.union([scriptColor, gradient, z.null()]).optional(),
  radius,
  /** Of a star or polygon how many, of a path their places in the box. */
  points: z.union([z.int().min(3).max(100), z.array(unitPoint).min(2).max(2000)]).optional(),
  innerRadius: share.optional(),
  direction: z.enum(['up', 'down', 'left', 'right']).optional(),
  closed: flag,
  cap: z.enum(['butt', 'round', 'square']).optional(),
  dash: z.tuple([side, side]).optional(),
})

const svg = z.strictObject({
  ...commonFields,
  kind: z.literal('svg'),
  extrude,
  /** The text of the file. */
  source: z.string().min(1).max(60_000),
})

/**
 * Containers hold ids, not nested nodes: the plan is one flat list and the tree exists only
 * through these names. Unknown children, children with two containers and loops can therefore pass
 * this schema, and checkPlanStructure has to find them.
 */
const childIds = z.array(nodeId).max(MAX_NODES)

/**
 * Some of these fields depend on each other, which the plan checks enforce later: absolute
 * excludes layout, and a group needs a fill, a stroke or asOne before it can be a matte.
 */
const group = z.strictObject({
  ...commonFields,
  ...strokeFields,
  kind: z.literal('group'),
  children: childIds,
  layout: z.enum(['row', 'column', 'grid', 'overlay']).optional(),
  absolute: flag,
  fill: color,
  radius,
  padding: insetsSchema.optional(),
  clip: flag,
  asOne: flag,
  gap: length.optional(),
  align: z.enum(['start', 'center', 'end']).optional(),
  justify: z.enum(['start', 'center', 'end', 'space-between']).optional(),
  columns: z.int().min(1).max(100).optional(),
})

/**
 * A precomp that gives just its children parses with empty cameras, lights and composition, so
 * precompOwners can spread its lists without asking whether they exist.
 */
const precomp = z.strictObject({
  ...commonFields,
  kind: z.literal('precomp'),
  children: childIds,
  cameras: z.array(cameraSchema).max(100).default([]),
  lights: z.array(lightSchema).max(32).default([]),
  composition: z
    .strictObject({
      width: z.int().min(1).max(16_384).optional(),
      height: z.int().min(1).max(16_384).optional(),
      duration: seconds.optional(),
      scene3d: scene3dSchema.optional(),
      background: scriptColor.optional(),
    })
    .default({}),
})

const assetFields = { asset: idSchema, guide: flag }
const fit = z.enum(['contain', 'cover']).optional()

const image = z.strictObject({ ...commonFields, ...assetFields, kind: z.literal('image'), fit, radius })

const video = z.strictObject({
  ...commonFields,
  ...assetFields,
  kind: z.literal('video'),
  fit,
  radius,
  /** Seconds into the source. */
  start: seconds.optional(),
})

/**
 * A script names the file with asset and places the model with the common fields. Left in, the
 * operation's orientation would replace the common one, as modelOptions is spread later.
 */
const {
  assetId: _assetId,
  fit: _fit,
  position: _place,
  orientation: _turn,
  ...modelOptions
} = settingsOf('add_model')
const model = z.strictObject({ ...commonFields, ...assetFields, ...modelOptions, kind: z.literal('model') })

/**
 * The size of a primitive comes from the common width and height and its own depth, and its place
 * from x, y and z.
 */
const {
  size: _size,
  position: _position,
  orientation: _orientation,
  ...surface
} = settingsOf('add_primitive')
const primitive = z.strictObject({
  ...commonFields,
  ...surface,
  kind: z.literal('primitive'),
  depth: side.optional(),
})

/**
 * Reading the kind first means that a faulty node gets the errors of its own kind instead of those
 * of every kind in turn.
 */
export const nodeSchema = z.discriminatedUnion('kind', [
  text,
  shape,
  svg,
  group,
  precomp,
  image,
  video,
  model,
  primitive,
])

/**
 * Either a shader from a library or one with its own source. Both objects are strict, so an entry
 * with library and source together fits neither and is refused.
 */
const shader = z.union([
  z.strictObject({ handle: z.string().min(1).max(80), library: z.string().min(1).max(200) }),
  z.strictObject({
    handle: z.string().min(1).max(80),
    name: z.string().min(1).max(80),
    source: z.string().min(1).max(60_000),
    kind: z.enum(['effect', 'generator']).default('effect'),
    space: z.enum(['display', 'linear']).optional(),
    alpha: z.enum(['premultiplied', 'straight']).optional(),
    controls: z.array(shaderControlSchema).max(24).optional(),
    inputs: z.array(shaderInputSchema).max(4).optional(),
  }),
])

/** What a scene script returns. */
export const scenePlanSchema = z.strictObject({
  nodes: z.array(nodeSchema).max(MAX_NODES),
  animations: z.array(callSchema).max(MAX_CALLS).default([]),
  sequences: z
    .array(
      z.strictObject({
        beats: z.array(nodeId).min(1).max(200),
        transitions: z.array(
          z.strictObject({ preset: z.string().min(1).max(100), duration: seconds }).nullable(),
        ),
        ambient: z.array(z.boolean()).optional(),
      }),
    )
    .max(50)
    .default([]),
  cameras: z.array(cameraSchema).max(100).default([]),
  lights: z.array(lightSchema).max(32).default([]),
  shaders: z.array(shader).max(24).default([]),
  scene3d: scene3dSchema.optional(),
  edits: z
    .array(z.strictObject({ id: idSchema, set: z.record(z.string().max(300), z.number()) }))
    .max(200)
    .default([]),
  controls: graphicControlsSchema.default([]),
})

/**
 * The plan after parsing: fields with a default are present here, although a script may leave them
 * out.
 */
export type ScenePlan = z.infer<typeof scenePlanSchema>
export type PlanNode = ScenePlan['nodes'][number]
export type PlaceName = z.infer<typeof placeName>
export type NodeOf<Kind extends PlanNode['kind']> = Extract<PlanNode, { kind: Kind }>
export type PlanCamera = ScenePlan['cameras'][number]
export type PlanLight = ScenePlan['lights'][number]
