/*
 * Defines the shape of every operation on custom shaders, and the text that tells the agent how to
 * use them. Small field schemas are built first and shared between the operations, so a limit
 * changed in one place changes for each operation that uses it. `type` picks one strict object,
 * which refuses unknown keys, and the batch wraps 1 to 12 such operations. Parsing checks form and
 * fills defaults; whether a shader, layer or control named by an id exists is not looked up here.
 */
import { z } from 'zod'
import { frameSchema, idSchema, keyedRecord } from '../fields'
import { batchFields, layerName, madeOnUse, optionalId, trimmedText } from './shared-fields'

/** The text that the agent reads about the tool. */
export const SHADER_DESCRIPTION = [
  'Write, import, apply custom shaders (one Undo step) when no built-in effect or transition does it: check',
  'list_finishing_options effects, transitions, then the shaders library (library:<id> as shaderId copies',
  'it in read-only). A shader is WGSL defining fn shade() -> vec4f (effect; generator on a shader layer) or',
  'fn transition() -> vec4f; the engine declares bindings, entry points, uniforms (never yours). Read',
  'fx.coord (render px), fx.uv, fx.size, fx.scale (render/project px), fx.time (composition s),',
  'fx.layerTime, fx.frame, fx.fps, fx.progress (0-1; eased in transitions), fx.seed; params.<control>;',
  'source(uv), sourceAt(px): the layer, premultiplied; input_<name>(uv); getFromColor(uv), getToColor(uv)',
  'in a transition; helpers fx_hash (not fract(sin())), fx_noise, fx_fbm, fx_rotate, fx_luma,',
  'fx_sdf_circle/box. Return premultiplied colour (or alpha straight|opaque); space linear sees linear',
  'light. controls: number (min, max, default; unit px scales), int, angle (degrees; range wrap or [lo,',
  'hi]; radians in code), color (premultiplied vec4f), point ([x, y] layer fractions; render px in code),',
  'checkbox (bool), select (i32 index). inputs (8 max; not on transitions) read layers in frame space,',
  'required and consumed (undrawn) by default. passes (1-4, effects and generators; null removes) replace',
  'shade(): {name, kind, scale 1|0.5|0.25}; fragment runs fn <name>() -> vec4f, compute fn <name>() calling',
  'store(px, color) in 8x8 workgroups per region (fx.px, fx.index, var<workgroup>, workgroupBarrier());',
  'later passes read pass_<name>(uv), pass_<name>_load(px); the last is the layer. A per-pixel loopBudget',
  '(16384) for loops and calls ends runaways. create needs name, description, kind, source; clientId names',
  'it (or an import) client:<clientId>. import (dialect shadertoy|isf|glsl; source pasted or Shadertoy',
  'JSON; license, author, url; kind effect: the layer is iChannel0) makes a fixed-code shader (re-import to',
  'edit), warns license_noncommercial or license_unknown; multipass, cubemap, keyboard, sound: refused.',
  'update (shaderId) replaces fields or applies exact edits [{find, replace}]; renamed controls keep keys,',
  'removed ones drop them. apply adds it to itemIds (values, inputs {name: layerId}, at); add_layer adds a',
  "shader layer (at, durationFrames, name); set_values sets one effect's (itemId, effectId) values, inputs;",
  'set_transition draws transitionId or the cut leftItemId|rightItemId (added, durationFrames, if none)',
  "with static values; wrong kinds: kind_mismatch. duplicate copies it (forItemId forks one layer's uses);",
  'remove refuses a shader in use unless detach. Keys, expressions, drivers: finish_timeline set_keyframes',
  'on effect:shader-<id>:<effectId>:<control>. Creates, imports, updates compile and probe first; an error',
  '(compile, line:column; refused construct; unbound or cyclic input; too slow; quarantined;',
  'nondeterministic) refuses the call. Receipts: state, predicted ms, warnings (no_visible_change,',
  'empty_output, heavy). See native/shaders.md.',
].join(' ')

/** A shader of the project, one made earlier in the batch, or one of the built-in library. */
const shaderReference = z.string().regex(/^(?:(?:client:)?[A-Za-z0-9_-]{1,40}|library:[a-z0-9-]{1,40})$/)

/**
 * Takes the same letters and length as the name after `client:` in `shaderReference`, so that a
 * shader made under this name can be referred to later in the batch. Change both patterns
 * together: a longer name accepted here could not be referred to.
 */
const clientId = z
  .string()
  .regex(/^[A-Za-z0-9_-]{1,40}$/)
  .optional()

/**
 * 1 to 32 ASCII characters, as the first letter is followed by at most 31 more. The one message
 * covers each way to fail, a name that is too long included. Controls, inputs and passes share the
 * rule.
 */
const parameterName = z
  .string()
  .regex(/^[a-z][A-Za-z0-9_]{0,31}$/, 'Start with a lowercase letter; letters, digits and _.')

/**
 * Trimmed before it is measured, so a label of blanks is refused. It stays required here because a
 * select option must have one; `parameterFields` makes it optional.
 */
const label = trimmedText(64)

/**
 * Spread into each kind of control and into the inputs, so a field added here is accepted by all
 * of them.
 */
const parameterFields = {
  name: parameterName,
  label: label.optional(),
  description: z.string().trim().max(500).optional(),
}

/**
 * Bounds each number by itself. `min`, `max` and `default` of a control are not compared with one
 * another here.
 */
const finite = z.number().min(-1e9).max(1e9)
const finiteInteger = z.int().min(-1e9).max(1e9)

/** A setting of the shader. Whether its default fits it is checked when the shader is made. */
export const shaderControlSchema = madeOnUse(() => {
  // Reaches beyond 0 to 1 so that a point may lie outside its layer: [1.5, -0.2] passes.
  const layerShare = z.number().min(-10).max(10)
  // Serves both the options and the default of a select, so a default that is too long to be an
  // option fails at once. That it is one of the options is not checked here.
  const optionValue = z.string().min(1).max(64)
  // Since `type` picks one branch, a fault is reported at its own field, such as
  // `controls.0.default`. The branches are strict: a `unit` on an `int` control is refused, not
  // dropped.
  return z.discriminatedUnion('type', [
    z.strictObject({
      ...parameterFields,
      type: z.literal('number'),
      min: finite,
      max: finite,
      default: finite,
      step: z.number().gt(0).max(1e9).optional(),
      /** Pixels grow with the size that is rendered. */
      unit: z.enum(['px', '%']).optional(),
    }),
    z.strictObject({
      ...parameterFields,
      type: z.literal('int'),
      min: finiteInteger,
      max: finiteInteger,
      default: finiteInteger,
    }),
    z.strictObject({
      ...parameterFields,
      type: z.literal('angle'),
      /** Degrees. */
      default: finite,
      range: z.union([z.literal('wrap'), z.tuple([finite, finite])]).default('wrap'),
    }),
    z.strictObject({
      ...parameterFields,
      type: z.literal('color'),
      default: z.string().regex(/^#[0-9a-fA-F]{6}([0-9a-fA-F]{2})?$/, 'A colour is #rrggbb or #rrggbbaa.'),
    }),
    z.strictObject({
      ...parameterFields,
      type: z.literal('point'),
      default: z.tuple([layerShare, layerShare]),
    }),
    z.strictObject({ ...parameterFields, type: z.literal('checkbox'), default: z.boolean() }),
    z.strictObject({
      ...parameterFields,
      type: z.literal('select'),
      options: z
        .array(z.strictObject({ value: optionValue, label }))
        .min(1)
        .max(64),
      default: optionValue,
    }),
  ])
})

/** A layer that the shader reads; a consumed one is not drawn itself. */
export const shaderInputSchema = z.strictObject({
  ...parameterFields,
  required: z.boolean().default(true),
  consume: z.boolean().default(true),
  filter: z.enum(['linear', 'nearest']).default('linear'),
  wrap: z.enum(['clamp', 'repeat', 'mirror']).default('clamp'),
})

/**
 * The refusal texts below spell out both limits, so change them along with these constants.
 */
const MIN_REGION_TEXELS = 64
const MAX_REGION_TEXELS = 65_536

/**
 * Bounding the sides does not bound the area: 4096 × 4096 would be 16,777,216 texels. That is why
 * the region is also checked as a product, which lets 1 × 64 pass and refuses 4 × 8.
 */
const regionSide = z.int().min(1).max(4096)

/**
 * `region` is optional for both kinds and not tied to `kind`, so a compute pass parses without
 * one. `scale` takes exactly the three listed numbers; 0.75 is refused.
 */
const shaderPassSchema = z.strictObject({
  name: parameterName,
  kind: z.enum(['fragment', 'compute']),
  scale: z.literal([1, 0.5, 0.25]).optional(),
  /** The texels that a workgroup of a compute pass covers. */
  region: z
    .tuple([regionSide, regionSide])
    .refine(([width, height]) => width * height >= MIN_REGION_TEXELS, 'A region covers at least 64 texels.')
    .refine(
      ([width, height]) => width * height <= MAX_REGION_TEXELS,
      'A region covers at most 65,536 texels.',
    )
    .optional(),
})

const shaderName = trimmedText(64)
const shaderDescription = trimmedText(500)
/**
 * Counted in UTF-16 units and not trimmed, so blanks and line breaks stay as they were sent. An
 * import has a limit of its own, 262,144, four times this one.
 */
const source = z.string().min(1).max(65_536)
/**
 * Left without `optional` because the operations differ: `create` may omit it, `update` may also
 * send null. An empty list is refused, so null is the one way to ask for no passes.
 */
const passes = z.array(shaderPassSchema).min(1).max(4)
/**
 * Has no default, so that an update which leaves it out can be told from one that sets it. The
 * same goes for `alpha` and `loopBudget`.
 */
const space = z.enum(['display', 'linear']).optional()
const alpha = z.enum(['premultiplied', 'straight', 'opaque']).optional()
/**
 * Names are checked one by one, so two controls of the same name pass this schema. An empty list
 * parses and differs from leaving the field out.
 */
const controls = z.array(shaderControlSchema).max(32).optional()
/**
 * Declares the inputs of a shader, whereas `inputs` below binds layers to them. The defaults apply
 * in an update too: an input sent there as just `{ name: 'mask' }` comes out as required,
 * consumed, linear and clamped.
 */
const layerInputs = z.array(shaderInputSchema).max(8).optional()
/** Iterations and calls that a pixel may take before it is cut off. */
const loopBudget = z.int().min(1024).max(65_536).optional()

/**
 * Looser than `parameterName`: any text of 1 to 40 characters. A key that no control or input
 * bears therefore passes here.
 */
const parameterKey = z.string().min(1).max(40)

/**
 * A value is judged by its own form, not by the control it is for, as the operation does not carry
 * the control's type. Texts can serve colours and select options, pairs serve points. The 64
 * counts entries; a 65th is refused with one problem at `values`.
 */
const values = keyedRecord(
  parameterKey,
  z.union([finite, z.boolean(), z.string().max(64), z.tuple([finite, finite])]),
  64,
  'At most 64 values.',
).optional()

/** Layers by the input that reads them; an empty text unbinds it. */
const inputs = keyedRecord(
  parameterKey,
  z.union([idSchema, z.literal('')]),
  8,
  'At most 8 inputs.',
).optional()

const credit = trimmedText(120).optional()

/** The commands keep this order. */
export const shaderOperationSchema = z.discriminatedUnion('type', [
  z.strictObject({
    type: z.literal('create'),
    name: shaderName,
    description: shaderDescription,
    kind: z.enum(['effect', 'generator', 'transition']),
    source,
    space,
    alpha,
    controls,
    inputs: layerInputs,
    passes: passes.optional(),
    loopBudget,
    clientId,
  }),
  z.strictObject({
    type: z.literal('import'),
    dialect: z.enum(['shadertoy', 'isf', 'glsl']),
    source: z.string().min(1).max(262_144),
    name: shaderName.optional(),
    description: shaderDescription.optional(),
    kind: z.enum(['effect', 'generator']).optional(),
    license: credit,
    author: credit,
    url: z
      .string()
      .trim()
      .max(500, { abort: true })
      .check(z.url({ abort: true }))
      .regex(/^https?:\/\//i, 'A link is an http or https address.')
      .optional(),
    clientId,
  }),
  z.strictObject({
    type: z.literal('update'),
    shaderId: shaderReference,
    name: shaderName.optional(),
    description: shaderDescription.optional(),
    source: source.optional(),
    /** Made one after another; each text must occur exactly once. */
    edits: z
      .array(z.strictObject({ find: z.string().min(1).max(4000), replace: z.string().max(4000) }))
      .min(1)
      .max(24)
      .optional(),
    space,
    alpha,
    controls,
    inputs: layerInputs,
    loopBudget,
    /** Null returns the shader to its single function. */
    passes: passes.nullable().optional(),
  }),
  z.strictObject({
    type: z.literal('apply'),
    shaderId: shaderReference,
    itemIds: z.array(idSchema).min(1).max(50),
    values,
    inputs,
    /** The place among the layer's effects. */
    at: z.int().min(0).max(64).optional(),
  }),
  z.strictObject({
    type: z.literal('add_layer'),
    shaderId: shaderReference,
    at: frameSchema.default(0),
    /** With 0 the layer lasts until the content ends. */
    durationFrames: frameSchema.optional(),
    name: layerName,
    values,
    inputs,
  }),
  z.strictObject({
    type: z.literal('set_values'),
    itemId: idSchema,
    effectId: idSchema,
    values,
    inputs,
  }),
  /** Draws a transition there is, or the cut between two clips. */
  z.strictObject({
    type: z.literal('set_transition'),
    transitionId: optionalId,
    leftItemId: optionalId,
    rightItemId: optionalId,
    shaderId: shaderReference,
    values,
    durationFrames: z.int().min(1).max(100_000).optional(),
  }),
  z.strictObject({
    type: z.literal('duplicate'),
    shaderId: shaderReference,
    name: shaderName.optional(),
    /** The layer whose uses of the shader go over to the copy. */
    forItemId: optionalId,
  }),
  z.strictObject({
    type: z.literal('remove'),
    shaderId: shaderReference,
    detach: z.boolean().default(false),
  }),
])

/**
 * The type after parsing, so fields with a default are always there: `detach` is a boolean, not an
 * optional one.
 */
export type ShaderOperation = z.infer<typeof shaderOperationSchema>

/** Applied in order as one undo step, all or none. */
export const shaderBatchSchema = z.strictObject({
  ...batchFields,
  operations: z.array(shaderOperationSchema).min(1).max(12),
})

export type ShaderBatch = z.infer<typeof shaderBatchSchema>
