/*
 * Defines the edits an agent can make to a 3D scene and checks them before they are applied. Each
 * operation is a strict object told apart by its `type`, and a batch carries an ordered list of
 * them. Field sets for cameras, lights, models and primitives are spread into the operations that
 * need them, so a changed limit holds wherever the set is used. Many numeric limits come from the
 * property catalogue through `limited`. The checks look only at the operation itself; whether a
 * named layer exists or is of the right kind is not decided here.
 */
import { z } from 'zod'
import { BEVEL_STYLES, IRIS_SHAPES, LIGHT_FALLOFFS, SHADOW_MODES } from '../catalogue/discrete-properties'
import { numericProperty } from '../catalogue/properties'
import { frameSchema, idSchema, keyedRecord } from '../fields'
import {
  batchFields,
  changesSomething,
  clearableFields,
  flag,
  layerName,
  MAX_BATCH_OPERATIONS,
  madeOnUse,
  opaqueColor,
  optionalFrame,
  optionalId,
  optionalLength,
  optionalShare,
} from './shared-fields'

/**
 * `as const` keeps the exact names, so `z.enum` infers a union of them and not plain `string`.
 */
export const PRIMITIVE_SHAPES = ['box', 'sphere', 'plane', 'cylinder', 'torus', 'cone'] as const

const ENVIRONMENT_PRESETS = ['studio', 'daylight', 'sunset'] as const

/** Focal lengths in millimetres on a film 36 mm wide. */
const CAMERA_PRESETS_MM = [15, 20, 24, 28, 35, 50, 80, 135, 200] as const

/** The text that the agent reads about the tool. */
export const SCENE_3D_DESCRIPTION = [
  'Cameras, nulls, lights, models, primitives, solid text and shapes, Material Options, scene settings; one',
  'Undo step. Units px, °, %; position, pointOfInterest [x, y, z] (x, y from centre, z away from viewer);',
  'preset: lens mm on 36 mm film. Only 3D layers (set_layer_switches threeD) take depth and light. New',
  'layers go on a new top track (at, durationFrames: 0 to content end; name). add_camera/set_camera: kind',
  '(two-node aims at pointOfInterest), preset, zoom, position, pointOfInterest, autoOrient, parentItemId;',
  "topmost camera in range is active. Depth of field: depthOfField, focusDistance or focusOn (a 3D layer's",
  'depth where both first show), lockFocusToZoom, aperture or fStop, blurLevel, iris {shape, rotation,',
  'roundness, aspectRatio, diffractionFringe}, highlights {gain, threshold, saturation}. frame_camera fits',
  "itemIds in cameraItemId's view at frame less margin (0.05) from front, above, side or [x, y, z], zeroing",
  'turns (rotationsReset; camera_rotation_keyed if keyed); keys with keyframe or if keyed. add_orbit_null:',
  'a 3D null at the point of interest parents the camera. add_light/set_light: lightType (spot default),',
  'intensity (negative removes light), color, coneAngle, coneFeather, falloff past radius over',
  'falloffDistance, castsShadows, shadowDarkness, shadowDiffusion, affectsLayersBelow, autoOrient;',
  'environment {assetId (.hdr/.exr) or preset; background, backgroundBlur}, turned by its rotations.',
  'set_material itemIds: castsShadows, acceptsShadows, lightTransmission, acceptsLights, ambient, diffuse,',
  'specularIntensity, specularShininess, metal. set_scene (compositionId, main): shadowQuality,',
  'shadowFilter, toneMapping (none, aces, agx, neutral), exposure (stops), bloom and ambientOcclusion',
  "(null: off), antialiasing, defaultLighting, environment (as a light's); all in list_finishing_options",
  'scene_3d. add_model: assetId;',
  'fit (auto, {width|height|depth} px), orientation, pivot, clip, loop, speed. set_model: clip, loop,',
  'pivot, materials {name: {baseColor, metalness, roughness, emissiveIntensity, baseColorFrom} or null}; a',
  "primitive's cornerRadius, segments, topRadius, tube, surface (null clears). add_primitive: shape, size",
  '[w, h, d], cornerRadius, segments, topRadius, tube; color, metalness, roughness, emissive,',
  'emissiveIntensity, textureAssetId, doubleSided. set_geometry on text/shape itemIds (makes them 3D):',
  'extrusion {depth, bevelStyle, bevelDepth, holeBevelDepth, bevelSegments, sideColor, bevelColor,',
  'backColor} or null; perCharacter3D (text: letters move in depth by their animators). Keys: set_keyframes',
  'on registry names (describe_properties), morph:<mesh>:<target>, modelMaterial:<name>:<field>. Errors',
  'give code, pointer, fix (all in the 3D reference): layer_behind_camera, not_a_model, not_a_primitive,',
  'asset_not_model, asset_not_environment, asset_not_image, clip_not_found, material_not_found,',
  'screen_not_composition, extrusion_unsupported_layer, too_many_lights (32), too_many_shadow_lights (8).',
  'Invalid operations change nothing. inspect_finishing reads it back.',
].join(' ')

/**
 * Shared by the operations that act on several layers at once. An empty list is refused, but a
 * repeated id is not.
 */
const itemIds = z.array(idSchema).min(1).max(24)
const color = opaqueColor.optional()
/**
 * Negative values are needed because x and y are measured from the centre of the frame.
 */
const coordinate = z.number().min(-100_000).max(100_000)
/**
 * Degrees, up to one full turn either way.
 */
const angle = z.number().min(-360).max(360)
/**
 * A length, unlike `coordinate`: it starts at 1, so a model or primitive cannot be given a side of
 * zero.
 */
const pixels = z.number().min(1).max(20_000)

/** Pixels: across and down from the frame's centre, and away from the viewer. */
const point = z.tuple([coordinate, coordinate, coordinate])
/**
 * The three numbers come together or not at all; `[10, 20]` is refused, so moving one axis means
 * sending all three.
 */
const position = point.optional()
const orientation = z.tuple([angle, angle, angle]).optional()
const autoOrient = z.enum(['off', 'path', 'point-of-interest']).optional()

/** A new layer starts at frame 0 and lasts until the content ends. */
const newLayerFields = { at: optionalFrame, durationFrames: optionalLength }

/**
 * Everything here is optional, because the same set serves both `add_camera` and `set_camera`. A
 * required field would force each later change to repeat it. `preset` takes only the listed
 * lenses: 50 passes and 55 does not. Nested `iris` and `highlights` fields have shorter names than
 * the catalogue properties whose limits they borrow, such as `rotation` for `irisRotation`.
 */
const cameraFields = {
  name: layerName,
  kind: z.enum(['one-node', 'two-node']).optional(),
  preset: z.literal(CAMERA_PRESETS_MM).optional(),
  /** How far in front of the camera, in pixels, a layer appears at its own size. */
  zoom: z.number().min(1).max(100_000).optional(),
  position,
  pointOfInterest: position,
  autoOrient,
  parentItemId: optionalId,
  depthOfField: flag,
  focusDistance: limited('focusDistance'),
  lockFocusToZoom: flag,
  aperture: limited('aperture'),
  fStop: z.number().min(0.1).max(1000).optional(),
  blurLevel: limited('blurLevel'),
  iris: madeOnUse(() =>
    z.strictObject({
      shape: z.enum(IRIS_SHAPES).optional(),
      rotation: limited('irisRotation'),
      roundness: limited('irisRoundness'),
      aspectRatio: limited('irisAspectRatio'),
      diffractionFringe: limited('irisDiffractionFringe'),
    }),
  ).optional(),
  highlights: madeOnUse(() =>
    z.strictObject({
      gain: limited('highlightGain'),
      threshold: limited('highlightThreshold'),
      saturation: limited('highlightSaturation'),
    }),
  ).optional(),
  /** The layer whose distance becomes the focus distance. */
  focusOn: optionalId,
}

/**
 * One text covers both pairs, so the caller sees the same message whichever pair clashes.
 */
const ONE_LENS_OF_EACH = 'Give focusDistance or focusOn, and aperture or fStop, not both.'

/**
 * There is no rule that a setting must be given, so `{ type: 'add_camera' }` alone is a valid
 * operation.
 */
const addCamera = z
  .strictObject({ type: z.literal('add_camera'), ...newLayerFields, ...cameraFields })
  .refine(hasOneLensOfEach, ONE_LENS_OF_EACH)

/**
 * `itemId` only names the target, so it is left out when looking for a change. The lens rule sees
 * just this operation: it cannot tell that an earlier one set the other member of a pair.
 */
const setCamera = z
  .strictObject({ type: z.literal('set_camera'), itemId: idSchema, ...cameraFields })
  .refine(changesSomething('itemId'), 'Give at least one camera setting to change.')
  .refine(hasOneLensOfEach, ONE_LENS_OF_EACH)

/**
 * The fit is made for one moment, so `frame` is required. `margin` applies to each edge, which is
 * why it stops below one half: at 0.45 the layers still have a tenth of the frame's width and
 * height, while 0.5 would leave nothing. A tuple in `from` is a direction and not a place, though
 * it shares the `point` schema.
 */
const frameCamera = z.strictObject({
  type: z.literal('frame_camera'),
  cameraItemId: idSchema,
  itemIds,
  frame: frameSchema,
  /** The share of the frame that stays empty along each edge. */
  margin: z.number().min(0).max(0.45).optional(),
  from: z
    .union([z.enum(['front', 'above', 'side']), point])
    .describe('Where the camera looks from: front, above, side or a direction [x, y, z].')
    .optional(),
  keyframe: flag,
})

/**
 * Takes nothing but the camera; being strict, it refuses a name or a position for the null.
 */
const addOrbitNull = z.strictObject({ type: z.literal('add_orbit_null'), cameraItemId: idSchema })

/**
 * Used by lights and by the scene settings. Only giving both sources is refused; giving neither is
 * allowed, so `{ background: 'blurred' }` can change the background alone.
 */
const environmentSchema = madeOnUse(() =>
  z
    .strictObject({
      assetId: optionalId,
      preset: z.enum(ENVIRONMENT_PRESETS).optional(),
      background: z.enum(['hidden', 'visible', 'blurred']).optional(),
      backgroundBlur: optionalShare,
    })
    .refine(
      ({ assetId, preset }) => assetId === undefined || preset === undefined,
      'Give an assetId or a preset, not both.',
    ),
)

/**
 * The fields are not tied to `lightType`, which may itself be absent: `coneAngle` beside the type
 * `point` still parses. As with cameras, all stay optional so that adding and changing can share
 * them.
 */
const lightFields = {
  name: layerName,
  lightType: z.enum(['directional', 'spot', 'point', 'ambient', 'environment']).optional(),
  intensity: limited('lightIntensity'),
  color,
  coneAngle: limited('coneAngle'),
  coneFeather: limited('coneFeather'),
  falloff: z.enum(LIGHT_FALLOFFS).optional(),
  radius: limited('falloffRadius'),
  falloffDistance: limited('falloffDistance'),
  castsShadows: flag,
  shadowDarkness: limited('shadowDarkness'),
  shadowDiffusion: limited('shadowDiffusion'),
  affectsLayersBelow: flag,
  position,
  pointOfInterest: position,
  autoOrient,
  environment: environmentSchema.optional(),
}

/**
 * Needs only its `type`, as the light type has a default of its own when left out.
 */
const addLight = z.strictObject({ type: z.literal('add_light'), ...newLayerFields, ...lightFields })

/**
 * Without this rule an operation naming only the light would pass and change nothing.
 */
const setLight = z
  .strictObject({ type: z.literal('set_light'), itemId: idSchema, ...lightFields })
  .refine(changesSomething('itemId'), 'Give at least one light setting to change.')

/**
 * Materials choose from a list of modes, whereas `castsShadows` on a light is a plain flag. The
 * shared name does not mean a shared type.
 */
const shadowMode = z.enum(SHADOW_MODES).optional()

/**
 * The same values go to all the layers in `itemIds`, so layers that need different values take
 * separate operations.
 */
const setMaterial = z
  .strictObject({
    type: z.literal('set_material'),
    itemIds,
    castsShadows: shadowMode,
    lightTransmission: limited('lightTransmission'),
    acceptsShadows: shadowMode,
    acceptsLights: flag,
    ambient: limited('ambient'),
    diffuse: limited('diffuse'),
    specularIntensity: limited('specularIntensity'),
    specularShininess: limited('specularShininess'),
    metal: limited('metal'),
  })
  .refine(changesSomething('itemIds'), 'Give at least one material option to set.')

/**
 * Shared by bloom and ambient occlusion, so widening it for one widens it for the other.
 */
const strength = z.number().min(0).max(4).optional()

/**
 * For `bloom` and `ambientOcclusion`, null switches the effect off and counts as a change, while
 * leaving the field out says nothing about it. `compositionId` only picks the scene and does not
 * count. A stop doubles the light, so `exposure` from -8 to 8 spans 1/256 to 256 times.
 */
const setScene = z
  .strictObject({
    type: z.literal('set_scene'),
    /** "main" or none for the main timeline. */
    compositionId: optionalId,
    shadowQuality: z.enum(['low', 'medium', 'high']).optional(),
    shadowFilter: z.enum(['pcf', 'vsm']).optional(),
    toneMapping: z.enum(['none', 'aces', 'agx', 'neutral']).optional(),
    /** Stops. */
    exposure: z.number().min(-8).max(8).optional(),
    bloom: z
      .strictObject({
        intensity: strength,
        threshold: z.number().min(0).max(10).optional(),
        radius: optionalShare,
      })
      .nullable()
      .optional(),
    ambientOcclusion: z
      .strictObject({ intensity: strength, radius: z.number().min(1).max(512).optional() })
      .nullable()
      .optional(),
    antialiasing: z.enum(['msaa4', 'off']).optional(),
    defaultLighting: z.enum(['studio', 'none']).optional(),
    environment: environmentSchema.optional(),
  })
  .refine(changesSomething('compositionId'), 'Give a scene setting to change.')

/** The name of a model's animation clip or material, as its file has it. */
const modelName = z
  .string()
  .min(1)
  .max(64, { abort: true })
  .regex(/^[^:]+$/)

/**
 * The part that can be given both when a model is added and later. `speed`, `fit` and
 * `orientation` are not in it, so `set_model` refuses them.
 */
const modelFields = {
  pivot: z.enum(['bounds-center', 'bounds-bottom', 'origin']).optional(),
  clip: modelName.optional(),
  loop: z.enum(['loop', 'once', 'pingpong']).optional(),
}

/**
 * Which shape a field belongs to is not checked here: `tube` on a box parses. `set_model` takes
 * these fields too, and it does not state the shape at all.
 */
const primitiveFields = {
  /** Pixels, of a box. */
  cornerRadius: z.number().min(0).max(10_000).optional(),
  /** Facets around a curved shape. */
  segments: z.int().min(16).max(128).optional(),
  /** The upper end of a cylinder against its lower one. */
  topRadius: optionalShare,
  /** The tube of a torus against its ring. */
  tube: z.number().min(0.05).max(0.5).optional(),
}

/**
 * `add_primitive` uses these as they are, where null is refused. `set_model` passes them through
 * `clearableFields`, so there `{ color: null }` clears a value.
 */
const surfaceFields = {
  color,
  metalness: limited('metalness'),
  roughness: limited('roughness'),
  emissive: color,
  emissiveIntensity: limited('emissiveIntensity'),
  textureAssetId: optionalId,
  doubleSided: flag,
}

/**
 * Each side in `fit` is a strict object of its own, so `{ width: 300 }` passes but a width with a
 * height matches no member of the union.
 */
const addModel = z.strictObject({
  type: z.literal('add_model'),
  assetId: idSchema,
  ...newLayerFields,
  name: layerName,
  fit: z
    .union([
      z.literal('auto'),
      z.strictObject({ width: pixels }),
      z.strictObject({ height: pixels }),
      z.strictObject({ depth: pixels }),
    ])
    .optional(),
  position,
  orientation,
  speed: z.number().min(0.1).max(10).optional(),
  ...modelFields,
})

/** A model's own material with other values; their bounds are those of the file format. */
const materialOverride = madeOnUse(() =>
  z
    .strictObject({
      baseColor: color,
      metalness: optionalShare,
      roughness: optionalShare,
      emissiveIntensity: z.number().min(0).max(100).optional(),
      /** A composition layer whose picture is shown on the material. */
      baseColorFrom: optionalId,
    })
    .refine(changesSomething(), 'Give at least one material value.'),
)

/**
 * In `materials` null stands for dropping the override, while an empty object is refused because
 * it says nothing. At most 32 names are taken. Names cannot hold a colon, which keeps the parts of
 * a key like `modelMaterial:Screen glass:roughness` apart. The outer rule needs one field besides
 * `itemId`, and `surface: {}` fails at its own path.
 */
const setModel = z
  .strictObject({
    type: z.literal('set_model'),
    itemId: idSchema,
    ...modelFields,
    ...primitiveFields,
    surface: madeOnUse(() =>
      z
        .strictObject(clearableFields(surfaceFields))
        .refine(changesSomething(), 'Give at least one surface value.'),
    ).optional(),
    materials: keyedRecord(modelName, materialOverride.nullable(), 32, 'At most 32 materials.').optional(),
  })
  .refine(changesSomething('itemId'), 'Give at least one model setting to change.')

/**
 * Only `shape` is required beyond the type. Surface values sit directly on the operation here, but
 * under `surface` in `set_model`, so the two forms cannot be swapped.
 */
const addPrimitive = z.strictObject({
  type: z.literal('add_primitive'),
  shape: z.enum(PRIMITIVE_SHAPES),
  size: z.tuple([pixels, pixels, pixels]).optional(),
  ...newLayerFields,
  name: layerName,
  position,
  orientation,
  ...primitiveFields,
  ...surfaceFields,
})

/**
 * An empty object is refused, since it would not say whether solid geometry is wanted; null is
 * allowed by `setGeometry`, not here.
 */
const extrusion = madeOnUse(() =>
  z
    .strictObject({
      depth: limited('extrusionDepth'),
      bevelStyle: z.enum(BEVEL_STYLES).optional(),
      bevelDepth: limited('extrusionBevelDepth'),
      holeBevelDepth: limited('holeBevelDepth'),
      bevelSegments: z.int().min(1).max(8).optional(),
      sideColor: color,
      bevelColor: color,
      backColor: color,
    })
    .refine(changesSomething(), 'Give at least one extrusion setting.'),
)

/**
 * `extrusion: null` removes the depth and counts as a change, so it passes without
 * `perCharacter3D`.
 */
const setGeometry = z
  .strictObject({
    type: z.literal('set_geometry'),
    itemIds,
    perCharacter3D: flag,
    extrusion: extrusion.nullable().optional(),
  })
  .refine(changesSomething('itemIds'), 'Give perCharacter3D or extrusion.')

/** The commands keep this order. */
export const scene3DOperationSchema = z.discriminatedUnion('type', [
  addCamera,
  setCamera,
  frameCamera,
  addOrbitNull,
  addLight,
  setLight,
  setMaterial,
  setScene,
  addModel,
  setModel,
  addPrimitive,
  setGeometry,
])

/**
 * Narrows on `type`, so code that switches on it sees just the fields of that operation.
 */
export type Scene3DOperation = z.infer<typeof scene3DOperationSchema>

/** Applied in order as one undo step, all or none. */
export const scene3DBatchSchema = z.strictObject({
  ...batchFields,
  /** Lets the batch change cameras that the person edited by hand. */
  override: z.boolean().default(false),
  operations: z.array(scene3DOperationSchema).min(1).max(MAX_BATCH_OPERATIONS),
})

/**
 * The parsed form: `override` is a boolean here even when the caller left it out.
 */
export type Scene3DBatch = z.infer<typeof scene3DBatchSchema>

/** A number within the limits of the property with that key. */
function limited(key: string) {
  // Taking the bounds from the catalogue keeps a value set by an operation within the same limits
  // as the property itself. The key must be the catalogue's, which can differ from the field's
  // name, as `lightIntensity` does for `intensity`. The result is optional but not nullable.
  const [low, high] = numericProperty(key).limits
  return z.number().min(low).max(high).optional()
}

/**
 * Asks only for the four fields it compares, so both camera operations fit it. As a function
 * declaration it can be passed to `refine` further up.
 */
function hasOneLensOfEach(camera: {
  focusDistance?: number
  focusOn?: string
  aperture?: number
  fStop?: number
}): boolean {
  // Compares with undefined and not by truthiness, so a distance of 0 would still count as given.
  const hasTwoDistances = camera.focusDistance !== undefined && camera.focusOn !== undefined
  // An aperture of 10 with an fStop of 2 gives false. A focusDistance with an aperture gives true,
  // since they come from different pairs, and so does a camera with none of the four.
  return !hasTwoDistances && (camera.aperture === undefined || camera.fStop === undefined)
}
