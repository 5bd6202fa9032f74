/*
 * Carries the stored uses of a shader through changes to that shader: controls and inputs that are
 * renamed, retyped or gone, removal of the shader, or its exchange for another id. For renames,
 * two definitions are first compared into a map from old to new keys, which is then applied to
 * effect values, transition values and the property names of keyframe containers. In that map and
 * in the callbacks null means drop, while a key missing from the map is left as it is. Changes are
 * passed up as new records, and a list whose entries all come back identical is returned itself.
 */
import { effectPropertyKey, parsePropertyKey } from '@quobrix/agent-core/catalogue/property-keys'
import type { TimelineContent } from '@/document/compositions/composition-rules'
import { patchRecord } from '@/document/core/patch-record'
import type {
  CustomShaderDefinition,
  EffectEntry,
  EffectValues,
  ItemKeyframes,
  TimelineItem,
} from '@/document/records'
import { controlToEffectParams, effectTypeOfShader } from '@/document/values/custom-shader'

/** New names of controls and inputs by their old ones. */
export interface ShaderRename {
  controls?: Record<string, string>
  inputs?: Record<string, string>
}

/** Where each stored key of a shader went; null where nothing takes its value over. */
type ShaderKeyChanges = ReadonlyMap<string, string | null>

/** Controls and inputs are followed by their names, and only to a successor of the same type. */
export function findKeyChanges(
  before: CustomShaderDefinition,
  after: CustomShaderDefinition,
  { controls = {}, inputs = {} }: ShaderRename = {},
): ShaderKeyChanges {
  const changes = new Map<string, string | null>()
  for (const control of before.controls) {
    const successor = findSuccessor(control.name, after.controls, controls)
    // A missing successor or one of another type gives no keys, so every old key of the control
    // ends up as null. Otherwise keys are paired by position, which relies on two controls of one
    // type listing their parameters in the same order.
    const keys = successor?.type === control.type ? Object.keys(controlToEffectParams(successor)) : []
    Object.keys(controlToEffectParams(control)).forEach((key, at) => {
      changes.set(key, keys[at] ?? null)
    })
  }
  // Inputs are stored under their plain name and have no type to compare, so the name alone
  // decides.
  for (const { name } of before.inputs) {
    changes.set(name, findSuccessor(name, after.inputs, inputs)?.name ?? null)
  }
  return changes
}

/** Takes the values, keys and drivers of every use along. */
export function renameShaderKeys<Content extends TimelineContent>(
  content: Content,
  shaderId: string,
  changes: ShaderKeyChanges,
): Content {
  const type = effectTypeOfShader(shaderId)
  const renameLane = (property: string) => {
    const key = parsePropertyKey(property)
    // Names that don't parse, other kinds of property and effects of other shaders pass through
    // untouched.
    if (key?.kind !== 'effect' || key.effectType !== type) return property
    const param = changes.get(key.param)
    // Three outcomes: a new name rebuilds the key for the same effect, null drops the lane, and
    // undefined, for a parameter the old definition didn't have, keeps the property.
    return param ? effectPropertyKey(type, key.effectId, param) : param === null ? null : property
  }
  // Values and lanes must change together, or a lane would go on animating a parameter name that
  // its effect no longer has. A transition counts here by its shader id alone, whatever its
  // presentation.
  return changeContent(content, {
    items: changeEach(content.items, (item) =>
      changeEffects(item, type, (entry) => ({
        ...entry,
        effect: { ...entry.effect, params: renameValues(entry.effect.params, changes) },
      })),
    ),
    transitions:
      content.transitions &&
      changeEach(content.transitions, (transition) =>
        transition.shaderId === shaderId && transition.shaderValues
          ? { ...transition, shaderValues: renameValues(transition.shaderValues, changes) }
          : transition,
      ),
    keyframes:
      content.keyframes && changeEach(content.keyframes, (container) => renameLanes(container, renameLane)),
  })
}

/** The timeline without the effects and transitions that the shader draws. */
export function removeShaderUses<Content extends TimelineContent>(
  content: Content,
  shaderId: string,
): Content {
  const type = effectTypeOfShader(shaderId)
  const isDrawnByShader = (property: string) => {
    const key = parsePropertyKey(property)
    return key?.kind === 'effect' && key.effectType === type
  }
  // Unlike renaming, this also asks for the presentation: a transition that names the shader but
  // is presented in another way stays.
  return changeContent(content, {
    items: changeEach(content.items, (item) => changeEffects(item, type, () => null)),
    transitions:
      content.transitions &&
      changeEach(content.transitions, (transition) =>
        transition.presentation === 'shader' && transition.shaderId === shaderId ? null : transition,
      ),
    keyframes:
      content.keyframes &&
      changeEach(content.keyframes, (container) =>
        renameLanes(container, (property) => (isDrawnByShader(property) ? null : property)),
      ),
  })
}

/** The item drawn by another shader with the same controls. */
export function exchangeShader(item: TimelineItem, shaderId: string, newId: string): TimelineItem {
  // Only the type changes. Parameters and entry ids stay, which is why both shaders need the same
  // controls, and why the item's keyframe container has to go through `exchangeShaderKeys` as
  // well.
  const gpuEffectType = effectTypeOfShader(newId)
  return changeEffects(item, effectTypeOfShader(shaderId), (entry) => ({
    ...entry,
    effect: { ...entry.effect, gpuEffectType },
  }))
}

/** The keys that belong to `exchangeShader`. */
export function exchangeShaderKeys(container: ItemKeyframes, shaderId: string, newId: string): ItemKeyframes {
  const type = effectTypeOfShader(shaderId)
  return renameLanes(container, (property) => {
    const key = parsePropertyKey(property)
    if (key?.kind !== 'effect' || key.effectType !== type) return property
    return effectPropertyKey(effectTypeOfShader(newId), key.effectId, key.param)
  })
}

/** The timeline drawn by another shader with the same controls. */
export function exchangeShaderUses<Content extends TimelineContent>(
  content: Content,
  shaderId: string,
  newId: string,
): Content {
  const { items, transitions, keyframes } = content
  return changeContent(content, {
    items: changeEach(items, (item) => exchangeShader(item, shaderId, newId)),
    transitions:
      transitions &&
      changeEach(transitions, (transition) =>
        transition.shaderId === shaderId ? { ...transition, shaderId: newId } : transition,
      ),
    keyframes: keyframes && changeEach(keyframes, (entry) => exchangeShaderKeys(entry, shaderId, newId)),
  })
}

/**
 * Finds the field that takes over from `name`: the one it was renamed to, else the one that still
 * has the name.
 */
function findSuccessor<Field extends { name: string }>(
  name: string,
  fields: readonly Field[],
  renames: Readonly<Record<string, string>>,
): Field | undefined {
  // A map holds own entries only, so a field called `constructor` isn't mistaken for a rename
  // through the object's prototype.
  const newNames = new Map(Object.entries(renames))
  const wanted = newNames.get(name) ?? name
  // A name that another field has taken over is no successor. With `a` renamed to `b` and the old
  // `b` removed, `a` leads to the new `b`, and the old `b` to nothing instead of overwriting it.
  // In a swap both names have a rename of their own, so neither counts as taken.
  const isTaken = !newNames.has(name) && [...newNames.values()].includes(name)
  return isTaken ? undefined : fields.find((field) => field.name === wanted)
}

/**
 * Builds a new record in one pass over the old one, so swapped names don't overwrite each other:
 * `a: 1, b: 2` becomes `b: 1, a: 2`.
 */
function renameValues(values: EffectValues, changes: ShaderKeyChanges): EffectValues {
  const renamed = Object.entries(values).flatMap(([key, value]) => {
    const next = changes.get(key)
    return next === null ? [] : [[next ?? key, value] as const]
  })
  return Object.fromEntries(renamed)
}

function changeEffects(
  item: TimelineItem,
  type: string,
  change: (entry: EffectEntry) => EffectEntry | null,
): TimelineItem {
  // Returning the same item lets `changeEach` see that nothing changed.
  if (!item.effects?.some((entry) => entry.effect.gpuEffectType === type)) return item
  const effects = changeEach(item.effects, (entry) =>
    entry.effect.gpuEffectType === type ? change(entry) : entry,
  )
  // An item whose last effect went holds undefined, not an empty list.
  return patchRecord<TimelineItem>(item, { effects: effects.length > 0 ? effects : undefined })
}

/** Lanes and drivers whose new name is null go; a link that reads a renamed value follows it. */
function renameLanes(container: ItemKeyframes, rename: (property: string) => string | null): ItemKeyframes {
  const lanes = <Lane extends { property: string }>(list: Lane[]) =>
    changeEach(list, (lane) => withName(lane, 'property', rename(lane.property)))
  const drivers = <Driver extends { targetProperty: string }>(list: Driver[]) =>
    changeEach(list, (driver) => withName(driver, 'targetProperty', rename(driver.targetProperty)))
  const { properties, discreteProperties, propertyLinks, expressions, behaviours } = container
  // Links name two properties and so are changed twice, first the source, then the target. A null
  // name for the source keeps the old one; only a null target removes the link.
  return patchRecord<ItemKeyframes>(container, {
    properties: lanes(properties),
    discreteProperties: discreteProperties && lanes(discreteProperties),
    propertyLinks:
      propertyLinks &&
      drivers(
        changeEach(propertyLinks, (link) =>
          withName(link, 'sourceProperty', rename(link.sourceProperty) ?? link.sourceProperty),
        ),
      ),
    expressions: expressions && drivers(expressions),
    behaviours: behaviours && drivers(behaviours),
  })
}

/**
 * Null is handed on as null, which `changeEach` takes as the removal of the entry.
 */
function withName<Entry extends object>(entry: Entry, field: keyof Entry, name: string | null): Entry | null {
  return name === null ? null : patchRecord(entry, { [field]: name } as Partial<Entry>)
}

function changeContent<Content extends TimelineContent>(content: Content, change: TimelineContent): Content {
  return patchRecord<Content>(content, change as Partial<Content>)
}

/** The same list when no entry changes; entries that become null go. */
function changeEach<Entry>(list: Entry[], change: (entry: Entry) => Entry | null): Entry[] {
  // The lengths have to be compared too: when only the last entry goes, all that remain still
  // equal those at their places.
  const next = list.flatMap((entry) => change(entry) ?? [])
  return next.length === list.length && next.every((entry, at) => entry === list[at])
    ? list
    : (next as Entry[])
}
