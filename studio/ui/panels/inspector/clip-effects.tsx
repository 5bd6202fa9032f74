/*
 * Shows the effects of a single selected layer and lets them be added, reordered, switched, reset
 * and removed. The entries come with the item as props; handlers send commands to the document,
 * and the changed item comes back with the next render. Adding works on the whole selection, while
 * the rows need exactly one layer. What a row can show depends on the effect registry: an entry
 * with a known definition gets a row for each parameter, an unknown one just its header. Resetting
 * touches both the stored values and their keys, and groups the two in the history.
 */
import { effectPropertyKey } from '@quobrix/agent-core/catalogue/property-keys'
import { Plus } from 'lucide'
import { useStore } from '@/base/use-store'
import { getGpuEffect, gpuEffectRegistry } from '@/document/core/effect-registry'
import { HistoryStore } from '@/document/core/history'
import { removeEffect, updateEffect, updateItem } from '@/document/core/item-commands'
import type { EffectEntry, GpuEffectDefinition, TimelineItem } from '@/document/records'
import { completeEffectParams, gpuEffectDefaults } from '@/document/values/effect-params'
import { removeAudioPulse, resetPropertiesToDefaults } from '@/editing/keys/bakes'
import { removeKeyframesForProperty } from '@/editing/keys/keyframe-commands'
import { effectName } from '@/locales/catalogue-names'
import { isHandShaped } from '@/ui/canvas/hand-shaped-effect'
import { Button } from '@/ui/kit/button'
import {
  ButtonMenu,
  DropdownMenuItem,
  DropdownMenuSub,
  DropdownMenuSubContent,
  DropdownMenuSubTrigger,
} from '@/ui/kit/dropdown-menu'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { EditorLayoutStore } from '@/ui/shell/editor/layout-store'
import { addEffectsTo } from '../library/add-effects'
import { EffectPresetStore, saveEffectPreset } from '../presets/effect-preset-store'
import { SavePresetButton } from '../presets/save-preset-button'
import { EditOnPreview } from './edit-on-preview'
import { EffectParamRow } from './effect-param-row'
import { EffectsSection } from './effects-section'
import { EffectRowHeader, PropertyRow } from './property-rows'
import { CustomShaderFooter } from './shader-status-line'
import { moveListEntry } from './shape/list-entry'

export const AddIcon = createIcon(Plus, 'AddIcon')

/**
 * The order of the submenus. The type check refuses a word that is no category, but does not ask
 * for a complete list: effects of a category left out here would appear in no category submenu.
 */
const CATEGORIES = [
  'color',
  'blur',
  'distort',
  'generate',
  'stylize',
  'keying',
  'transition',
  'time',
] as const satisfies readonly GpuEffectDefinition['category'][]

/** The effects of one layer; an effect that is added goes to all that are selected. */
export function ClipEffects({ items }: { items: readonly TimelineItem[] }) {
  const translate = useTranslate()
  // The cast promises a first item without checking for it. It is used only when exactly one layer
  // is selected, because otherwise the list of effects is empty and neither the rows nor the pulse
  // row are drawn.
  const [item] = items as readonly [TimelineItem]
  const effects = items.length === 1 ? (item.effects ?? []) : []
  // Shown only while the list is empty. With several layers that does not mean they have no
  // effects, so the hint says that effects are shown for one layer at a time.
  const hint =
    items.length > 1 ? translate('editor.inspector.effectsOfOne') : translate('editor.inspector.noEffects')
  return (
    <EffectsSection
      layout="sidebar"
      title={translate('keyframes.groups.effects')}
      defaultOpen={effects.length > 0}
      addEffectControls={
        <div className="quobrix-effects-add">
          <AddEffectMenu items={items} />
          {effects.length > 0 && (
            <SavePresetButton
              description={translate('presets.saved.dialog.effectsDescription')}
              save={(name) => saveEffectPreset(name, effects)}
            />
          )}
        </div>
      }
      effectList={
        <>
          {effects.map((entry, at) => (
            <EffectRow key={entry.id} item={item} entry={entry} at={at} />
          ))}
          {effects.some(({ audioPulse }) => audioPulse?.enabled) && <PulseRow itemId={item.id} />}
        </>
      }
      emptyState={effects.length === 0 && <p className="quobrix-effects-empty">{hint}</p>}
    />
  )
}

function AddEffectMenu({ items }: { items: readonly TimelineItem[] }) {
  const translate = useTranslate()
  // Wraps the effect the way a saved preset holds its effects, so both kinds of menu entry go
  // through addEffectsTo and reach all selected layers. The parameters start as the defaults of
  // the type.
  const add = (type: string) =>
    addEffectsTo(items, [
      { effect: { type: 'gpu-effect', gpuEffectType: type, params: gpuEffectDefaults(type) } },
    ])
  // A preset is offered only if all of its effects are in the registry now; a single unknown type
  // hides the whole preset, so it is never applied in part. The filter runs after the store is
  // read, which leaves the selector with the stored list.
  const saved = useStore(EffectPresetStore, ({ presets }) => presets).filter(({ effects }) =>
    effects.every(({ effect }) => getGpuEffect(effect.gpuEffectType)),
  )
  return (
    <ButtonMenu
      button={
        <Button variant="secondary" size="xs">
          <AddIcon />
          {translate('editor.inspector.addEffect')}
        </Button>
      }
      align="start"
    >
      {saved.length > 0 && (
        <DropdownMenuSub>
          <DropdownMenuSubTrigger>{translate('library.saved')}</DropdownMenuSubTrigger>
          <DropdownMenuSubContent>
            {saved.map(({ id, name, effects }) => (
              <DropdownMenuItem key={id} onSelect={() => addEffectsTo(items, effects)}>
                {name}
              </DropdownMenuItem>
            ))}
          </DropdownMenuSubContent>
        </DropdownMenuSub>
      )}
      {CATEGORIES.map((category) => (
        <DropdownMenuSub key={category}>
          <DropdownMenuSubTrigger>{translate(`effects.categories.${category}`)}</DropdownMenuSubTrigger>
          <DropdownMenuSubContent>
            {[...gpuEffectRegistry.values()]
              .filter((definition) => definition.category === category)
              .map((definition) => (
                <DropdownMenuItem key={definition.id} onSelect={() => add(definition.id)}>
                  {effectName(definition)}
                </DropdownMenuItem>
              ))}
          </DropdownMenuSubContent>
        </DropdownMenuSub>
      ))}
    </ButtonMenu>
  )
}

/**
 * Needs nothing from a row, so it stands outside the component. Only effects of the colour
 * category are given it; for others the header gets undefined.
 */
const openColorPage = () => EditorLayoutStore.getState().setWorkspace('color')

function EffectRow({ item, entry, at }: { item: TimelineItem; entry: EffectEntry; at: number }) {
  useTranslate()
  const { gpuEffectType } = entry.effect
  // Missing when the type is not registered. The header then shows the raw type, and the entry can
  // still be moved, switched off or removed, but it has no parameter rows and no shader footer.
  const definition = getGpuEffect(gpuEffectType)
  // An entry without the flag counts as switched on; only an explicit false turns it off. The
  // toggle below writes the opposite of this reading, so the flag is explicit from then on.
  const isEnabled = entry.enabled !== false
  // The position given as a prop must be an index into this very list, as moving an entry writes
  // the whole list back. Of three effects the first can only go down and the last only up; a
  // single one can do neither.
  const effects = item.effects ?? []
  return (
    <div className="quobrix-effect" data-enabled={isEnabled || undefined}>
      <header>
        <span data-tooltip="">{definition ? effectName(definition) : gpuEffectType}</span>
        <EffectRowHeader
          effectId={entry.id}
          enabled={isEnabled}
          isDefault={isAtDefaults(entry)}
          canMoveUp={at > 0}
          canMoveDown={at < effects.length - 1}
          onMove={(_, step) => updateItem(item.id, { effects: moveListEntry(effects, at, step) })}
          onReset={() => resetEffect(item.id, entry)}
          onToggle={(id) => updateEffect(item.id, id, { enabled: !isEnabled })}
          onRemove={(id) => removeEffect(item.id, id)}
          onEditInColor={definition?.category === 'color' ? openColorPage : undefined}
        />
      </header>
      {definition &&
        Object.entries(definition.params).map(([param, spec]) => (
          <EffectParamRow
            key={param}
            item={item}
            entry={entry}
            definition={definition}
            param={param}
            spec={spec}
          />
        ))}
      {isHandShaped(gpuEffectType) && (
        <EditOnPreview editing={{ kind: 'effect', itemId: item.id, effectId: entry.id }} />
      )}
      {definition && (
        <CustomShaderFooter definition={definition} use={{ itemId: item.id, effectId: entry.id }} />
      )}
    </div>
  )
}

/** The beats of a sound drive some of the effects. */
function PulseRow({ itemId }: { itemId: string }) {
  // One row serves the whole layer, however many of its effects pulse: the command gets the id of
  // the item and names no effect.
  const translate = useTranslate()
  return (
    <PropertyRow label={translate('editor.inspector.beatPulse')}>
      <Button variant="secondary" size="xs" onClick={() => removeAudioPulse([itemId])}>
        {translate('editor.inspector.removeBeatPulse')}
      </Button>
    </PropertyRow>
  )
}

/**
 * Decides whether the header treats the effect as unchanged.
 */
function isAtDefaults({ effect: { gpuEffectType, params } }: EffectEntry): boolean {
  const defaults = gpuEffectDefaults(gpuEffectType)
  // The stored parameters may be incomplete, as in an entry saved with an empty object, so they
  // are completed before they are compared.
  const complete = completeEffectParams(gpuEffectType, params)
  // Goes by the parameters that have defaults; another key in the stored object does not make the
  // effect count as changed. A type without defaults is at its defaults.
  return Object.keys(defaults).every((param) => complete[param] === defaults[param])
}

/** The keys of its parameters go as well. */
function resetEffect(itemId: string, entry: EffectEntry): void {
  const { gpuEffectType: type } = entry.effect
  // Works out what to do for this one entry. The property keys carry the id of the entry besides
  // the type, so a second effect of the same type on the layer keeps its values and keys.
  const { resettableProperties, effectUpdates } = resetPropertiesToDefaults(
    [entry],
    Object.keys(gpuEffectDefaults(type)).map((param) => effectPropertyKey(type, entry.id, param)),
  )
  // Both loops run in one history group, so that a single undo brings back the values together
  // with their keys.
  HistoryStore.getState().group({ type: 'RESET_EFFECT' }, () => {
    for (const { effectId, effect } of effectUpdates) updateEffect(itemId, effectId, { effect })
    // Without this, keys would go on driving a parameter whose stored value has been reset.
    for (const property of resettableProperties) removeKeyframesForProperty(itemId, property)
  })
}
