/*
 * Edits how other layers drive one layer: its transform parent, the weighted parents in its rig,
 * and a chain that reaches for a target. The chain is stored on its root, the topmost bone, and
 * names its tip, so the section searches the items to learn whether the selected layer is such a
 * tip. Menus filter out layers that the rig rules refuse, and a change that is refused all the
 * same ends in `tellRefusal`.
 */
import { useMemo } from 'react'
import { dependsThroughParentsOrLinks } from '@/animation/drivers/dependencies'
import { IK_WEIGHT_LANE, rigParentLane } from '@/animation/values/parents'
import { notices } from '@/base/notices'
import { translate } from '@/base/translate'
import { useStore } from '@/base/use-store'
import { ItemsStore } from '@/document/core/items-store'
import { PlaybackStore } from '@/document/core/playback-store'
import type { RigIk, TimelineItem } from '@/document/records'
import { openTimelineCanvas } from '@/editing/keys/evaluation-context'
import { openLookUps, setTransformParentForItems } from '@/editing/structure/parents'
import {
  addRigParent,
  removeRigIk,
  removeRigParent,
  rigIkRefusal,
  rigParentRefusal,
  setRigIk,
  setRigParentWeight,
} from '@/editing/structure/rigs'
import { Button } from '@/ui/kit/button'
import { ButtonMenu, DropdownMenuItem } from '@/ui/kit/dropdown-menu'
import { MENU_ROW_PX } from '@/ui/kit/long-choice'
import { RowBlocks } from '@/ui/kit/row-blocks'
import { useTranslate } from '@/ui/kit/use-translate'
import { ChoiceRow } from '../choice-rows'
import { PropertySection } from '../property-rows'
import { LayerChoiceRow } from './layer-choice-row'
import { WeightRow } from './weight-row'

const BENDS: readonly RigIk['bend'][] = ['clockwise', 'counterclockwise']
/**
 * An upper limit for the start: a tip with a single ancestor begins with one bone.
 */
const NEW_CHAIN_BONES = 2

/** How other layers move this one. */
export function RigSection({ item }: { item: TimelineItem }) {
  const translateNow = useTranslate()
  // True for the root, which carries `rig.ik`, and for the tip that it names. Bones between them
  // do not count.
  const isInChain = useStore(ItemsStore, (state) =>
    state.items.some(({ id, rig }) => rig?.ik && (id === item.id || rig.ik.tipItemId === item.id)),
  )
  return (
    <PropertySection
      title={translateNow('editor.rig.title')}
      defaultOpen={item.rig !== undefined || item.transformParent !== undefined || isInChain}
    >
      <RigRows item={item} />
    </PropertySection>
  )
}

function RigRows({ item }: { item: TimelineItem }) {
  const translateNow = useTranslate()
  const items = useStore(ItemsStore, (state) => state.items)
  const layers = useMemo(
    () => items.filter(({ id, type }) => id !== item.id && type !== 'audio'),
    [items, item.id],
  )
  const parentId = item.transformParent?.parentItemId
  // The present parent stays in the list whatever the dependency check says, so that the row has
  // an entry for its value. Other layers are dropped when the check finds a dependency.
  const possibleParents = useMemo(() => {
    const { getItem, getKeyframes } = openLookUps()
    return layers.filter(
      ({ id }) => id === parentId || !dependsThroughParentsOrLinks(item.id, id, getItem, getKeyframes),
    )
  }, [layers, item.id, parentId])
  // Decides the last part of the rows: a tip that some root names gets the settings of its chain,
  // any other layer the menu for starting one.
  const root = items.find(({ rig }) => rig?.ik?.tipItemId === item.id)
  // Separate from the transform parent: there can be several, each with its own weight. An entry
  // whose layer no longer exists is still listed, under a substitute name, and can be removed.
  const parents = item.rig?.parents ?? []
  return (
    <>
      <LayerChoiceRow
        label={translateNow('editor.rig.parent')}
        value={parentId}
        none={translateNow('editor.rig.none')}
        layers={possibleParents}
        onChange={(parentItemId) =>
          tellRefusal(
            setTransformParentForItems({ childItemIds: [item.id], parentItemId, ...playheadPose() }),
          )
        }
      />
      {parents.map(({ id, binding }) => {
        const parent = items.find((layer) => layer.id === binding.parentItemId)
        const name = parent ? parent.label || parent.id : translateNow('editor.rig.missingLayer')
        return (
          <WeightRow
            key={id}
            itemId={item.id}
            property={rigParentLane(id)}
            label={name}
            removeLabel={translateNow('editor.rig.stopFollowing', { name })}
            rigWith={(weight) => ({
              ...item.rig,
              parents: parents.map((entry) => (entry.id === id ? { ...entry, weight } : entry)),
            })}
            onStore={(weight) => setRigParentWeight(item.id, id, weight)}
            onRemove={() => removeRigParent(item.id, id)}
          />
        )
      })}
      <LayerMenu
        label={translateNow('editor.rig.follow')}
        layers={layers.filter(
          ({ id }) =>
            !parents.some(({ binding }) => binding.parentItemId === id) && !rigParentRefusal(item.id, id),
        )}
        onChoose={(parentItemId) =>
          tellRefusal(addRigParent({ itemId: item.id, parentItemId, ...playheadPose() }).ok)
        }
      />
      {root?.rig?.ik ? (
        <ChainRows tip={item} root={root} ik={root.rig.ik} layers={layers} />
      ) : (
        <NewChainMenu tip={item} layers={layers} />
      )}
    </>
  )
}

/**
 * `tip` is the selected layer; `root` is the ancestor whose rig holds `ik`.
 */
interface ChainRowsProps {
  tip: TimelineItem
  root: TimelineItem
  ik: RigIk
  layers: readonly TimelineItem[]
}

/**
 * Target, bone count and bend are changed by way of the tip, but the weight lane and the removal
 * belong to the root, hence the two different ids below.
 */
function ChainRows({ tip, root, ik, layers }: ChainRowsProps) {
  const translateNow = useTranslate()
  const ancestors = ancestorsOf(tip)
  // Counts from the tip upwards: a root that is the tip's parent gives 1, its grandparent 2. If
  // the root is not among the ancestors the result is 0, which matches none of the options.
  const bones = ancestors.findIndex(({ id }) => id === root.id) + 1
  // Target and bone count go along with each change, and the fields in `next` override them.
  // Changing only the bend thus repeats the present target and count.
  const change = (next: Partial<Parameters<typeof setRigIk>[1]>) =>
    tellRefusal(setRigIk(tip.id, { targetItemId: ik.targetItemId, bones, ...next }).ok)
  // The present target is kept in the list even if it would now be refused. The target row has no
  // entry for none, so an empty choice is ignored; the chain is removed through its weight row.
  return (
    <>
      <LayerChoiceRow
        label={translateNow('editor.rig.ikTarget')}
        value={ik.targetItemId}
        layers={layers.filter(
          ({ id }) => id === ik.targetItemId || rigIkRefusal(root.id, tip.id, id) === undefined,
        )}
        onChange={(targetItemId) => targetItemId && change({ targetItemId })}
      />
      <ChoiceRow
        label={translateNow('editor.rig.ikBones')}
        value={String(bones)}
        options={ancestors.map((_, at) => [String(at + 1), String(at + 1)])}
        onChange={(count) => change({ bones: Number(count) })}
      />
      <ChoiceRow
        label={translateNow('editor.rig.ikBend')}
        value={ik.bend}
        options={BENDS.map((bend) => [bend, translateNow(`editor.rig.bends.${bend}`)])}
        onChange={(bend) => change({ bend })}
      />
      <WeightRow
        itemId={root.id}
        property={IK_WEIGHT_LANE}
        label={translateNow('editor.rig.ikWeight')}
        removeLabel={translateNow('editor.rig.removeIk')}
        rigWith={(weight) => ({ ...root.rig, ik: { ...ik, weight } })}
        onStore={(weight) => change({ weight })}
        onRemove={() => removeRigIk(root.id)}
      />
    </>
  )
}

/** The layers above it reach for another one. */
function NewChainMenu({ tip, layers }: { tip: TimelineItem; layers: readonly TimelineItem[] }) {
  const translateNow = useTranslate()
  const ancestors = ancestorsOf(tip)
  const bones = Math.min(NEW_CHAIN_BONES, ancestors.length)
  // With three ancestors, `bones` is 2 and the root is the second nearest. With none, the index is
  // -1, nothing is found and the menu is left out.
  const root = ancestors[bones - 1]
  if (!root) return null
  return (
    <LayerMenu
      label={translateNow('editor.rig.addIk')}
      layers={layers.filter(({ id }) => rigIkRefusal(root.id, tip.id, id) === undefined)}
      onChoose={(targetItemId) =>
        tellRefusal(setRigIk(tip.id, { targetItemId, bones, at: playheadPose() }).ok)
      }
    />
  )
}

interface LayerMenuProps {
  label: string
  layers: readonly TimelineItem[]
  onChoose(itemId: string): void
}

function LayerMenu({ label, layers, onChoose }: LayerMenuProps) {
  // An empty menu is not shown at all, so callers can pass a filtered list as it is.
  if (layers.length === 0) return null
  return (
    <div className="quobrix-button-row">
      <ButtonMenu
        button={
          <Button variant="secondary" size="xs">
            {label}
          </Button>
        }
        align="start"
      >
        <RowBlocks rows={layers} rowHeight={MENU_ROW_PX}>
          {(layer) => (
            <DropdownMenuItem key={layer.id} onSelect={() => onChoose(layer.id)}>
              {layer.label || layer.id}
            </DropdownMenuItem>
          )}
        </RowBlocks>
      </ButtonMenu>
    </div>
  )
}

/** The nearest first. */
function ancestorsOf(item: TimelineItem): TimelineItem[] {
  // Reads the store without subscribing, so the result is as fresh as the render that asks for it.
  const { itemById } = ItemsStore.getState()
  const ancestors: TimelineItem[] = []
  let next = itemById.get(item.transformParent?.parentItemId ?? '')
  // The check for known layers ends the walk if parents form a loop: with A under B and B under A,
  // starting at A gives B, A and stops. A parent id without a layer ends it as well.
  while (next && !ancestors.includes(next)) {
    ancestors.push(next)
    next = itemById.get(next.transformParent?.parentItemId ?? '')
  }
  return ancestors
}

/**
 * Called when a choice is made, not while rendering, so that the change is based on the frame
 * where the playhead then stands.
 */
function playheadPose() {
  return { frame: PlaybackStore.getState().currentFrame, canvas: openTimelineCanvas() }
}

/**
 * Expects the plain outcome, so callers whose edit returns a result object pass its `ok`.
 */
function tellRefusal(isDone: boolean): void {
  if (!isDone) notices.error(translate('editor.rig.refused'))
}
