/*
 * Edits a model item, which is either a primitive solid or a model file from the media library, as
 * the kind of its source says. For a file, the stored summary decides which rows appear for
 * materials, morph targets and animations. A surface value is looked up in layers: the item's own
 * change, then the look in the file, then a constant. Surface numbers are edited by property name
 * once they have keyframes, and otherwise as a patch of the item's model record. A primitive keeps
 * its shape fields in the source, while its colours and surface numbers are catalogue properties.
 */
import { propertyDefinition } from '@quobrix/agent-core/catalogue/properties'
import type { SurfaceLook } from '@/assets/records'
import { firstOf } from '@/base/known-entries'
import type { TextIn } from '@/base/translate'
import { useStore } from '@/base/use-store'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { patchRecord } from '@/document/core/patch-record'
import type {
  ModelItem,
  ModelOptions,
  ModelSurface,
  PrimitiveShape,
  PrimitiveSource,
} from '@/document/records'
import { type ModelSettings, setModelSettings, setPrimitive } from '@/scene3d/commands/solids'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { useTranslate } from '@/ui/kit/use-translate'
import { KeyframeToggleButton } from '@/ui/timeline/keyframes/keyframe-toggle'
import { CatalogueRows } from '../catalogue-rows'
import { ChoiceRow } from '../choice-rows'
import type { FieldFormat } from '../field-format'
import { PlainColorRow } from '../plain-color-row'
import { PlainNumberRow } from '../plain-number-row'
import { commitPatch } from '../property-edits'
import { ColorRow, NumberRow } from '../property-fields'
import { PropertySection } from '../property-rows'

const LOOPS = ['loop', 'once', 'pingpong'] as const
const PIVOTS = ['bounds-center', 'bounds-bottom', 'origin'] as const
/**
 * Material rows use these as fields of a surface record, primitive rows as names of catalogue
 * properties, so an entry has to exist in both.
 */
const SURFACE = ['metalness', 'roughness', 'emissiveIntensity'] as const
const NO_SCREEN = 'none'
/**
 * Morph weights run from 0 to 1 in steps of a hundredth.
 */
const WEIGHT: FieldFormat = { scale: 1, step: 0.01, min: 0, max: 1 }

export function ModelSection({ item }: { item: ModelItem }) {
  const translate = useTranslate()
  const { source } = item
  return (
    <PropertySection
      title={translate(`scene3d.${source.kind === 'primitive' ? 'primitive' : 'model'}.title`)}
    >
      {source.kind === 'primitive' ? (
        <PrimitiveRows item={item} source={source} />
      ) : (
        <ModelFileRows item={item} mediaId={source.mediaId} />
      )}
    </PropertySection>
  )
}

function ModelFileRows({ item, mediaId }: { item: ModelItem; mediaId: string }) {
  const translate = useTranslate()
  // The selector hands back the store's own entry, or undefined when the library has none with
  // this id.
  const media = useStore(MediaLibraryStore, (state) => state.mediaItems.find(({ id }) => id === mediaId))
  const summary = media?.model
  const textOf = (key: TextIn<'scene3d.model'>) => translate(`scene3d.model.${key}`)
  // The hooks stand above this return, so their order stays the same when the entry or its summary
  // turns up later.
  if (!media || !summary) return <p className="quobrix-effects-empty">{textOf('missing')}</p>
  // A material and its look in the file are paired by index, so both lists have to keep the same
  // order; surfaces may be absent.
  const { materials, surfaces, morphTargets, animations, triangles } = summary
  // These defaults are for display: an item without model settings shows 'loop' and
  // 'bounds-center', and nothing is written until a choice is made.
  const { clip, loop = 'loop', pivot = 'bounds-center' } = item.model ?? {}
  const set = (settings: ModelSettings) => setModelSettings(item.id, settings, summary)
  // One row for each pair of mesh and target: two meshes with 3 and 2 targets give 5 rows. The key
  // and the property carry both names, as two meshes may share a target name; the label adds the
  // mesh when there is more than one mesh entry.
  const morphs = morphTargets.flatMap(({ mesh, targets }) => targets.map((target) => ({ mesh, target })))
  return (
    <>
      <ChoiceRow
        label={textOf('pivot')}
        value={pivot}
        options={PIVOTS.map((value) => [value, textOf(`pivots.${value}`)])}
        onChange={(next: NonNullable<ModelOptions['pivot']>) => set({ pivot: next })}
      />
      {materials.map((name, index) => (
        <MaterialRows
          key={name}
          item={item}
          name={name}
          own={surfaces?.[index]}
          onReset={() => set({ materials: { [name]: null } })}
        />
      ))}
      {morphs.length > 0 && <p className="quobrix-effects-empty">{textOf('morphHint')}</p>}
      {morphs.map(({ mesh, target }) => (
        <NumberRow
          key={`${mesh}:${target}`}
          itemIds={[item.id]}
          property={`morph:${mesh}:${target}`}
          label={morphTargets.length > 1 ? `${mesh} · ${target}` : target}
          format={WEIGHT}
        />
      ))}
      {animations.length > 0 && (
        <>
          <ChoiceRow
            label={textOf('clip')}
            value={clip ?? firstOf(animations).name}
            options={animations.map(({ name }) => [name, name])}
            onChange={(next) => set({ clip: next })}
          />
          <ChoiceRow
            label={textOf('loop')}
            value={loop}
            options={LOOPS.map((value) => [value, textOf(`loops.${value}`)])}
            onChange={(next) => set({ loop: next })}
          />
        </>
      )}
      <p className="quobrix-effects-empty">
        {translate('scene3d.model.summary', {
          file: media.fileName,
          triangles: triangles.toLocaleString(document.documentElement.lang || undefined),
        })}
      </p>
    </>
  )
}

interface MaterialRowsProps {
  item: ModelItem
  name: string
  /** Of the file. */
  own: SurfaceLook | undefined
  /**
   * Asks for the item's changes to this material to be dropped; the parent sends null under its
   * name.
   */
  onReset(): void
}

/** Changes on top of a material of the file. */
function MaterialRows({ item, name, own, onReset }: MaterialRowsProps) {
  const translate = useTranslate()
  // Undefined while the item has no changes to this material, and then the colour row gets no
  // reset handler.
  const surface = item.model?.materials?.[name]
  const lanes = useStore(KeyframesStore, (state) => state.keyframesByItemId.get(item.id)?.properties)
  const items = useStore(ItemsStore, (state) => state.items)
  // Filtered outside the selector, which would otherwise return a new array on each read.
  const screens = items.filter(({ type }) => type === 'composition')
  // Builds the patch from the model it is handed, not from the rendered item. The patch carries
  // the model settings as a whole, so the other settings and materials are spread back in; without
  // that, a new roughness for one material would lose the pivot and the changes to the others.
  const patchSurface = (change: Partial<ModelSurface>) => (model: ModelItem) => {
    const { materials } = model.model ?? {}
    const next = patchRecord<ModelSurface>(materials?.[name] ?? {}, change)
    return { model: { ...model.model, materials: { ...materials, [name]: next } } }
  }
  return (
    <fieldset className="quobrix-setting-group" aria-label={name}>
      <h4>{name}</h4>
      <PlainColorRow
        items={[item]}
        label={translate('scene3d.model.baseColor')}
        color={surface?.color ?? own?.color ?? '#ffffff'}
        command="SET_MODEL"
        onReset={surface && onReset}
        patchOf={(model, color) => patchSurface({ color })(model)}
      />
      {SURFACE.map((field) => {
        // Each material has its own lane per field: a material named Glass gives
        // modelMaterial:Glass:roughness.
        const property = `modelMaterial:${name}:${field}`
        const label = translate(`scene3d.model.${field}`)
        // The catalogue sets the range. A field that ends at 1 moves in steps of 0.01, one that
        // goes beyond 1 in whole steps.
        const [min, max] = propertyDefinition(field)!.limits
        const format = { min, max, step: max > 1 ? 1 : 0.01 }
        const itemIds = [item.id]
        // With at least one keyframe the number is edited through its property, because a patch of
        // the model record would not touch the keys. A lane that is left without keyframes does
        // not count.
        if (lanes?.some((lane) => lane.property === property && lane.keyframes.length > 0)) {
          return (
            <NumberRow
              key={field}
              itemIds={itemIds}
              property={property}
              label={label}
              format={{ scale: 1, ...format }}
            />
          )
        }
        // A stored 0 is kept, as ?? passes over null and undefined alone. The keyframe button gets
        // this same value, so a first key can start from the number on show.
        const value = surface?.[field] ?? own?.[field] ?? 1
        return (
          <PlainNumberRow
            key={field}
            items={[item]}
            label={label}
            {...format}
            command="SET_MODEL"
            headerAction={
              <KeyframeToggleButton itemIds={itemIds} property={property} getCurrentValue={() => value} />
            }
            read={() => value}
            patchOf={(model, next) => patchSurface({ [field]: next })(model)}
          />
        )
      })}
      <ChoiceRow
        label={translate('scene3d.model.screen')}
        value={surface?.baseColorFrom ?? NO_SCREEN}
        options={[
          [NO_SCREEN, translate('scene3d.model.noScreen')],
          ...screens.map(({ id, label }) => [id, label || id] as const),
        ]}
        onChange={(id) => {
          // The choice works with strings, so the entry for no screen becomes undefined here and
          // its placeholder does not land in the record as an id.
          const baseColorFrom = id === NO_SCREEN ? undefined : id
          commitPatch([item.id], (model) => patchSurface({ baseColorFrom })(model as ModelItem), 'SET_MODEL')
        }}
      />
    </fieldset>
  )
}

type PrimitiveField = 'cornerRadius' | 'segments' | 'topRadius' | 'tube'

/**
 * The unset number is what a row shows while the source has none of its own.
 */
const SEGMENTS = { min: 16, max: 128, unset: 64 }

/**
 * The number fields of each shape, with their ranges; a plane has none. The keys also supply the
 * options of the shape choice, in this order.
 */
const PRIMITIVES: Record<
  PrimitiveShape,
  Partial<Record<PrimitiveField, { min: number; max: number; unset: number }>>
> = {
  box: { cornerRadius: { min: 0, max: 10_000, unset: 0 } },
  sphere: { segments: SEGMENTS },
  plane: {},
  cylinder: { segments: SEGMENTS, topRadius: { min: 0, max: 1, unset: 1 } },
  torus: { segments: SEGMENTS, tube: { min: 0.05, max: 0.5, unset: 0.25 } },
  cone: { segments: SEGMENTS },
}

function PrimitiveRows({ item, source }: { item: ModelItem; source: PrimitiveSource }) {
  const translate = useTranslate()
  const textOf = (key: TextIn<'scene3d.primitive'>) => translate(`scene3d.primitive.${key}`)
  // Object.entries gives the keys as plain strings, hence the cast. A cylinder yields segments and
  // topRadius, a box just cornerRadius.
  const fields = Object.entries(PRIMITIVES[source.shape]) as [PrimitiveField, typeof SEGMENTS][]
  const itemIds = [item.id]
  // Splitting off unset leaves min and max for the row. A torus without a stored tube shows 0.25,
  // and an edit to 0.3 writes the source back with its other fields, since the patch carries it as
  // one value. Segments and corner radius move in whole steps, the other fields by 0.05.
  return (
    <>
      <ChoiceRow
        label={textOf('shape')}
        value={source.shape}
        options={(Object.keys(PRIMITIVES) as PrimitiveShape[]).map((value) => [
          value,
          textOf(`shapes.${value}`),
        ])}
        onChange={(shape) => setPrimitive(item.id, { primitive: { shape } })}
      />
      {fields.map(([field, { unset, ...range }]) => (
        <PlainNumberRow
          key={field}
          items={[item]}
          label={textOf(field)}
          {...range}
          unit={field === 'cornerRadius' ? 'px' : undefined}
          step={field === 'segments' || field === 'cornerRadius' ? 1 : 0.05}
          command="SET_PRIMITIVE"
          read={() => source[field] ?? unset}
          patchOf={(_, value) => ({ source: { ...source, [field]: value } })}
        />
      ))}
      {(['materialColor', 'emissiveColor'] as const).map((property) => (
        <ColorRow
          key={property}
          itemIds={itemIds}
          property={property}
          label={translate(`scene3d.model.${property}`)}
        />
      ))}
      <CatalogueRows itemIds={itemIds} properties={SURFACE} />
    </>
  )
}
