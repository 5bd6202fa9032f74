/*
 * Gives each lane key a pair of functions that read its value from an item and write one back.
 * `propertyAccess` parses the key, `makeAccess` picks a builder by the parsed kind, and the
 * finished pair is cached by key. A write hands back an item, so callers must go on with that
 * result. Plain settings share `writer`, which remembers its latest result; other builders convert
 * units, or find or create the entry first. Some kinds can only be read, and their write returns
 * the item as it came.
 */
import { propertyDefinition } from '@quobrix/agent-core/catalogue/properties'
import { type PropertyKey, parsePropertyKey } from '@quobrix/agent-core/catalogue/property-keys'
import type { Point, Size } from '@/base/geometry'
import { LruCache } from '@/base/lru-cache'
import { patchItem } from '@/document/core/item-patch'
import { getItemIntrinsicSize } from '@/document/core/item-rules'
import type { DiscreteValue, TimelineItem, VectorProperty } from '@/document/records'
import { cropSoftnessReference } from '@/document/values/crop'
import { effectParamColor, effectParamNumber } from '@/document/values/effect-params'
import { type FieldPath, plainFieldPath, readField, writeField } from '@/document/values/field-paths'
import { discretePropertyValue, listColorAccessor, listPropertyAccessor } from '@/document/values/list-keys'
import { fittedTransform } from '../values/fitted-transform'
import { readColorProperty } from './color-access'
import { textAnimatorAccess } from './text-animator-access'

/** Reads and writes an item through a lane key. */
export interface PropertyAccess {
  /** Without animation; undefined where the item has no such value. */
  read(item: TimelineItem, canvas?: Size): DiscreteValue | Point | undefined
  /** The same item where there is nothing to write to. */
  write(item: TimelineItem, value: DiscreteValue): TimelineItem
}

const USUAL_CANVAS: Size = { width: 1920, height: 1080 }

/**
 * The object around the access lets a cached null, for a key that doesn't parse, be told from a
 * key not seen yet.
 */
const accesses = new LruCache<string, { access: PropertyAccess | null }>({ maxEntries: 4000 })

/** Null for a key that no lane may have. */
export function propertyAccess(key: string): PropertyAccess | null {
  const known = accesses.get(key)
  if (known) return known.access
  const parsed = parsePropertyKey(key)
  const access = parsed && makeAccess(key, parsed)
  accesses.set(key, { access })
  return access
}

/** What `resolveItemTransform` works out. */
export function isPlacementKey(key: string): boolean {
  return propertyDefinition(key)?.group === 'transform'
}

function makeAccess(key: string, parsed: PropertyKey): PropertyAccess | null {
  switch (parsed.kind) {
    case 'vector':
      return vectorAccess(key as VectorProperty)
    case 'number':
      return numberAccess(key)
    case 'color':
      return { read: (item) => readColorProperty(item, key), write: colorWriter(key) }
    case 'discrete':
      return { read: (item) => discretePropertyValue(item, key), write: discreteWriter(key) }
    case 'listField':
    case 'settingField': {
      const { get, set } = listPropertyAccessor(key)!
      return { read: get, write: (item, value) => set(item, Number(value)) }
    }
    case 'listColor': {
      const { get, set } = listColorAccessor(parsed)
      return { read: get, write: (item, value) => set(item, String(value)) }
    }
    case 'effect':
      return effectAccess(parsed)
    case 'textAnimator':
      return textAnimatorAccess(parsed)
    case 'fontAxis':
      return plainAccess(['fontAxes', parsed.tag])
    case 'audioMix':
      return audioMixAccess(parsed.effectId)
    case 'graphicControl':
      return graphicControlAccess(parsed.controlId)
    case 'rigIk':
      return { read: (item) => item.rig?.ik?.weight, write: writer(['rig', 'ik', 'weight']) }
    case 'rigParent':
      return readOnly((item) => item.rig?.parents?.find((parent) => parent.id === parsed.itemId)?.weight)
    case 'puppetPin':
      return readOnly((item) => item.puppet?.pins.find((pin) => pin.id === parsed.pinId)?.[parsed.axis])
    case 'morph':
      // A model reads 0 for a morph key whatever the mesh or target; other items have no value.
      return readOnly((item) => (item.type === 'model' ? 0 : undefined))
    case 'modelMaterial':
      return modelMaterialAccess(parsed.material, parsed.field)
    case 'pathVertex':
      return pathVertexAccess(parsed.index, parsed.component)
    case 'behaviourProgress':
      return readOnly(() => undefined)
  }
}

function numberAccess(key: string): PropertyAccess {
  const defaultValue = propertyDefinition(key)?.defaultValue
  if (isPlacementKey(key)) {
    const field = key as 'x'
    return {
      // The read goes through `fittedTransform`, so it depends on the canvas, while the write
      // stores the number under `transform`.
      read: (item, canvas = USUAL_CANVAS) => fittedTransform(item, canvas)[field],
      write: writer(['transform', key]),
    }
  }
  if (key === 'timeRemap' || key === 'speedRamp') return readOnly(() => defaultValue)
  if (key.startsWith('crop')) return cropAccess(key)
  if (key.startsWith('cornerPin')) return cornerPinAccess(key)
  const path = plainFieldPath(key)
  return {
    // Tried in order: the stored number, the setting it follows, the catalogue default. A stored 0
    // counts, since `??` skips just null and undefined.
    read: (item) => (readField(item, path) as number | undefined) ?? unsetNumber(item, key) ?? defaultValue,
    write: writer(path),
  }
}

/** What an unset number follows. */
function unsetNumber(item: TimelineItem, key: string): number | undefined {
  // A corner without a radius of its own takes the common one, or 0, so the catalogue default
  // isn't reached for these keys.
  if (/^corner(?:Top|Bottom)/.test(key)) return item.cornerRadius ?? 0
  if (/^taper.*Width$/.test(key)) return 100
  if (/^taper.*Length$/.test(key)) return 0
  // An unset gap equals its dash: `strokeGap` reads `strokeDash`. With both unset, the catalogue
  // default applies.
  if (key.startsWith('strokeGap')) return readField(item, [key.replace('Gap', 'Dash')]) as number | undefined
  if (key === 'gradientFocalX') return item.gradientCenterX ?? 50
  if (key === 'gradientFocalY') return item.gradientCenterY ?? 50
  return undefined
}

function vectorAccess(property: VectorProperty): PropertyAccess {
  return {
    read(item, canvas = USUAL_CANVAS) {
      if (property === 'scale') return { x: 100, y: 100 }
      const fit = fittedTransform(item, canvas)
      return property === 'position' ? { x: fit.x, y: fit.y } : { x: fit.anchorX, y: fit.anchorY }
    },
    write: (item) => item,
  }
}

/** Stored as a share of the source, keyed in its pixels. */
function cropAccess(key: string): PropertyAccess {
  const path = plainFieldPath(key)
  const edge = path[1]
  const fullLength = (item: TimelineItem) => {
    // The source's own size is the measure; an item without one is measured by its fitted size on
    // the usual canvas.
    const size = getItemIntrinsicSize(item) ?? fittedTransform(item, USUAL_CANVAS)
    if (edge === 'softness') return cropSoftnessReference(size.width, size.height)
    return edge === 'left' || edge === 'right' ? size.width : size.height
  }
  return {
    // A share of 0.25 on the left of a source 1920 wide reads 480; writing 480 divides by 1920 and
    // stores 0.25 again.
    read: (item) => Number(readField(item, path) ?? 0) * fullLength(item),
    write: (item, value) => writeField(item, path, Number(value) / fullLength(item)),
  }
}

function cornerPinAccess(key: string): PropertyAccess {
  const path = plainFieldPath(key)
  const origin = { x: 0, y: 0 }
  // Without a reference size the offsets are those of the present one.
  const atRest = {
    topLeft: origin,
    topRight: origin,
    bottomRight: origin,
    bottomLeft: origin,
    referenceWidth: 0,
    referenceHeight: 0,
  }
  return {
    read: (item) => (readField(item, path) as number | undefined) ?? 0,
    // All four corners and the reference size are put in place before one offset is written, so
    // that the pin is complete even when a single corner is keyed.
    write: (item, value) =>
      writeField(item.cornerPin ? item : patchItem(item, { cornerPin: atRest }), path, value),
  }
}

function effectAccess({
  effectId,
  effectType,
  param,
}: Extract<PropertyKey, { kind: 'effect' }>): PropertyAccess {
  // Id and type must both match, so a key made for one type doesn't reach an entry that holds
  // another type under the same id.
  const entryOf = (item: TimelineItem) =>
    item.effects?.find(({ id, effect }) => id === effectId && effect.gpuEffectType === effectType)
  return {
    read(item) {
      const params = entryOf(item)?.effect.params
      if (!params) return undefined
      // A number is tried before a colour. The final `?? undefined` turns a null into the
      // undefined that `read` promises.
      return (
        effectParamNumber(effectType, params, param) ??
        effectParamColor(effectType, params, param) ??
        undefined
      )
    },
    write(item, value) {
      const entry = entryOf(item)
      if (!entry) return item
      const next = writeField(entry, ['effect', 'params', param], value)
      return patchItem(item, { effects: item.effects!.map((other) => (other === entry ? next : other)) })
    },
  }
}

function audioMixAccess(effectId: string): PropertyAccess {
  return {
    read: (item) => item.audioEffects?.find(({ id }) => id === effectId)?.params.mix,
    write: (item, value) =>
      patchItem(item, {
        audioEffects: item.audioEffects?.map((stage) =>
          stage.id === effectId ? writeField(stage, ['params', 'mix'], value) : stage,
        ),
      }),
  }
}

function graphicControlAccess(controlId: string): PropertyAccess {
  return {
    read(item) {
      if (item.type !== 'graphic') return undefined
      const control = item.scene.controls.find(({ id }) => id === controlId)
      // The item's own value wins over the control's default; without a control of that id the
      // result is undefined.
      return control && ((readField(item, ['values', controlId]) ?? control.default) as DiscreteValue)
    },
    write: writer(['values', controlId]),
  }
}

function modelMaterialAccess(material: string, field: string): PropertyAccess {
  const path = ['model', 'materials', material, field]
  return {
    read: (item) =>
      item.type === 'model'
        ? ((readField(item, path) as number | undefined) ?? propertyDefinition(field)?.defaultValue)
        : undefined,
    write(item, value) {
      const materials = item.model?.materials
      // `Object.hasOwn` keeps a material named like a built-in, such as `constructor`, from
      // picking up an inherited value. Spreading false or undefined adds nothing, so a first write
      // starts from an empty surface.
      const surface = { ...(materials && Object.hasOwn(materials, material) && materials[material]) }
      return writeField(item, ['model', 'materials'], {
        ...materials,
        [material]: { ...surface, [field]: value },
      })
    },
  }
}

function pathVertexAccess(index: number, component: string): PropertyAccess {
  // `inX` gives `inHandle` and axis 0; `positionY` gives `position` and axis 1.
  const field = component.startsWith('in')
    ? 'inHandle'
    : component.startsWith('out')
      ? 'outHandle'
      : 'position'
  const axis = component.endsWith('X') ? 0 : 1
  return {
    read: (item) => item.pathVertices?.[index]?.[field][axis],
    write(item, value) {
      const vertex = item.pathVertices?.[index]
      // `Array.prototype.with` throws for an index out of range, so a missing vertex must be
      // caught before the copies are made.
      if (!vertex) return item
      const pair = vertex[field].with(axis, Number(value)) as [number, number]
      return patchItem(item, { pathVertices: item.pathVertices!.with(index, { ...vertex, [field]: pair }) })
    },
  }
}

/** Captions without a look, such as those of a media file, have one colour of their own. */
function colorWriter(key: string): PropertyAccess['write'] {
  const write = writer(plainFieldPath(key))
  if (key !== 'captionColor') return write
  // The choice is made per item at write time, since one cached writer serves captions with and
  // without a look.
  return (item, value) => (item.captionPresentation ? write(item, value) : writeField(item, ['color'], value))
}

/** A layer that shows another medium is drawn from a source of its own. */
function discreteWriter(key: string): PropertyAccess['write'] {
  if (key !== 'imageAssetId' && key !== 'videoAssetId') return writer(plainFieldPath(key))
  return (item, value) => {
    const mediaId = String(value)
    // An empty id, or the medium already shown, changes nothing, which keeps the sources below
    // from being dropped needlessly.
    if (!mediaId || item.mediaId === mediaId) return item
    // The sources belong to the medium being replaced, so they are cleared together with the
    // change of `mediaId`. A video also gets a lane id made of both ids: item `a` with medium `m`
    // gives `a:m`.
    return patchItem(item, {
      mediaId,
      src: undefined,
      thumbnailUrl: undefined,
      reverseConformSrc: undefined,
      reverseConformPreviewSrc: undefined,
      ...(key === 'videoAssetId' && { sourceLaneId: `${item.id}:${mediaId}` }),
    })
  }
}

function plainAccess(path: FieldPath): PropertyAccess {
  return { read: (item) => readField(item, path) as DiscreteValue | undefined, write: writer(path) }
}

function readOnly(read: PropertyAccess['read']): PropertyAccess {
  return { read, write: (item) => item }
}

function writer(path: FieldPath): PropertyAccess['write'] {
  const [field, ...rest] = path as [keyof TimelineItem, ...string[]]
  // Holds just the latest write and lives as long as the cached access. It is matched by object
  // identity, so a setting that was changed in place would get a stale result.
  let last: { setting: object; value: DiscreteValue; next: object } | undefined
  return (item, value) => {
    const setting = item[field]
    // A path of one part, or a setting that isn't an object yet, has nothing to share and is
    // written straight into the item.
    if (rest.length === 0 || !setting || typeof setting !== 'object') return writeField(item, path, value)
    // Layers that share a setting, as those that were changed together do, go on sharing it.
    if (last?.setting !== setting || last.value !== value) {
      // When two layers hold the same `transform` object and both get `x` 10, the first write
      // computes the new object and the second reuses it.
      last = { setting, value, next: writeField<object>(setting, rest, value) }
    }
    return last.next === setting ? item : patchItem(item, { [field]: last.next })
  }
}
