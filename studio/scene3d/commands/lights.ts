/*
 * Adds lights to the open timeline and changes the options of existing ones. The limit on lights
 * is tested on a list that already holds the wanted result, before a command is opened, so a
 * refusal writes nothing and leaves no undo step. A refusal comes back as a code. After a change
 * the caller learns instead which of the touched properties have keys that still decide the value.
 */
import { runHistoryCommand } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import {
  applyLightOptions,
  type LightChange,
  lightLimitReached,
  makeLightItem,
} from '@/document/core/new-items'
import { uniqueLayerLabel } from '@/document/core/open-timeline'
import { SelectionStore } from '@/document/core/selection-store'
import type { Canvas, LightType, TimelineItem } from '@/document/records'
import { editableItem } from '@/editing/keys/editable-item'
import { openTimelineCanvas } from '@/editing/keys/evaluation-context'
import type { RefusalCode } from '../records'
import { addSceneLayer, type NewLayerSpan, newLayerBase, spanAtPlayhead } from './new-layer'
import { keyedAmong } from './scene-now'

export type LightRequest = LightChange & { name?: string }

export const LIGHT_TYPES: readonly LightType[] = ['directional', 'spot', 'point', 'ambient', 'environment']

const LABELS: Record<LightType, string> = {
  directional: 'Directional Light',
  spot: 'Spot Light',
  point: 'Point Light',
  ambient: 'Ambient Light',
  environment: 'Environment Light',
}

/** Where the property is not called as the field. */
const PROPERTY_OF_FIELD: Readonly<Record<string, string>> = {
  intensity: 'lightIntensity',
  radius: 'falloffRadius',
  color: 'lightColor',
}

export function addLight(
  request: Omit<NewLayerSpan, 'name'> & { change: LightRequest; canvas: Canvas },
): TimelineItem | RefusalCode {
  const { change, canvas, ...span } = request
  const { name, ...options } = change
  const label = LABELS[options.lightType ?? 'spot']
  // Made just for the test of the limit and never stored, hence the empty track. The layer that is
  // added is built again inside the command, on its real track.
  const probe = makeLightItem({ ...newLayerBase({ ...span, label }), trackId: '' }, options, canvas)
  const refusal = lightLimitReached([...ItemsStore.getState().items, probe])
  if (refusal) return refusal
  return addSceneLayer('ADD_LIGHT', { ...span, name, label }, (base) => makeLightItem(base, options, canvas))
}

/** At the playhead, and selected; false when the composition has no room for another light. */
export function addLightLayer(type: LightType): boolean {
  const canvas = openTimelineCanvas()
  const light = addLight({ ...spanAtPlayhead(canvas.fps), change: { lightType: type }, canvas })
  // A refusal is a string and a layer an object, which is enough to tell them apart.
  if (typeof light === 'string') return false
  SelectionStore.getState().selectItems([light.id])
  return true
}

export function setLight(itemId: string, change: LightRequest): { keyed: string[] } | RefusalCode {
  const item = editableItem(itemId)
  if (!item) return 'not_found'
  if (item.type !== 'light') return 'not_a_light'
  const { name, ...options } = change
  const next = applyLightOptions(item, options)
  // Turning shadows on is what asks the limit here; the changed light stands in the list in place
  // of its old self, so it is not counted twice.
  if (options.castsShadows && !item.light.castsShadows) {
    const { items } = ItemsStore.getState()
    const refusal = lightLimitReached(items.map((other) => (other.id === itemId ? next : other)))
    if (refusal) return refusal
  }
  // An empty or unchanged name leaves the label alone.
  const label = name && name !== item.label ? uniqueLayerLabel(name) : item.label
  runHistoryCommand(
    'SET_LIGHT',
    () => ItemsStore.getState()._updateItem(itemId, { light: next.light, transform: next.transform, label }),
    { itemId },
  )
  const { position, pointOfInterest, ...fields } = options
  // A place is reported by its single numbers: for an intensity and a position the candidates are
  // lightIntensity, x, y and z, and with keys on x alone the answer is ['x'].
  return {
    keyed: keyedAmong(itemId, [
      ...Object.keys(fields).map((field) => PROPERTY_OF_FIELD[field] ?? field),
      ...(position ? ['x', 'y', 'z'] : []),
      ...(pointOfInterest ? ['pointOfInterestX', 'pointOfInterestY', 'pointOfInterestZ'] : []),
    ]),
  }
}
