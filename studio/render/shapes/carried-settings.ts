import { parsePropertyKey } from '@quobrix/agent-core/catalogue/property-keys'
import { animatablePropertiesOf } from '@/animation/properties/animatable-properties'
import type { ItemKeyframes, TimelineItem } from '@/document/records'

type Field = keyof TimelineItem

/** What a shape and a group take over as it is. */
const CARRIED = [
  ...[
    'id',
    'trackId',
    'from',
    'durationInFrames',
    'label',
    'hidden',
    'originId',
    'linkedGroupId',
    'ageAtStart',
  ],
  ...['effects', 'blendMode', 'ownership', 'transformParent', 'rig', 'constraints', 'autoOrient'],
  ...['trackFollow', 'motionLayers', 'motionModifiers', 'parkedExitIds', 'threeD', 'motionBlur'],
  ...['fadeIn', 'fadeOut', 'masks', 'trackMatte', 'occlusion', 'layerStyles'],
] as readonly Field[]

/** What only a layer with an outline of its own takes as well. */
const CARRIED_BY_SHAPES = ['cornerPin', 'puppet', 'material', 'extrusion'] as const satisfies readonly Field[]

const LOSABLE = [
  ...CARRIED_BY_SHAPES,
  ...(['depth', 'perCharacter3D', 'subjectMatte', 'motionTracks', 'captionSource'] as const),
] satisfies readonly Field[]

/** The settings for the layer that takes the item's place, and the names of those that it cannot have. */
export function carriedSettings(
  item: TimelineItem,
  type: 'shape' | 'controller',
): { fields: Partial<TimelineItem>; dropped: string[] } {
  const carried = new Set<Field>(type === 'shape' ? [...CARRIED, ...CARRIED_BY_SHAPES] : CARRIED)
  const fields = Object.fromEntries(Object.entries(item).filter(([field]) => carried.has(field as Field)))
  return {
    fields: fields as Partial<TimelineItem>,
    dropped: LOSABLE.filter((field) => item[field] !== undefined && !carried.has(field)),
  }
}

/** The animation without the lanes and drivers of properties that the layer does not have. */
export function carriedKeyframes(
  container: ItemKeyframes,
  layer: TimelineItem,
): { container: ItemKeyframes; dropped: string[] } {
  const own = new Set(animatablePropertiesOf(layer))
  const dropped = new Set<string>()
  const stays = (property: string) => {
    const kind = parsePropertyKey(property)?.kind
    const isKept = own.has(property) || kind === 'vector' || kind === 'rigIk' || kind === 'rigParent'
    if (!isKept) dropped.add(property)
    return isKept
  }
  const lanes = <Lane extends { property: string }>(list: Lane[]) =>
    list.filter(({ property }) => stays(property))
  const drivers = <Driver extends { targetProperty: string }>(list: Driver[]) =>
    list.filter(({ targetProperty }) => stays(targetProperty))
  const { properties, discreteProperties, propertyLinks, expressions, behaviours } = container
  const carried: ItemKeyframes = {
    ...container,
    properties: lanes(properties),
    ...(discreteProperties && { discreteProperties: lanes(discreteProperties) }),
    ...(propertyLinks && { propertyLinks: drivers(propertyLinks) }),
    ...(expressions && { expressions: drivers(expressions) }),
    ...(behaviours && { behaviours: drivers(behaviours) }),
  }
  return { container: carried, dropped: [...dropped] }
}
