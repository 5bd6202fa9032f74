/*
 * Shows a popover with which the easing of the selected keys can be picked, tuned and saved.
 * Built-in and saved presets are tiles that write straight to the keys through setSelectedEasing.
 * The type choice, the curve and the number settings all work on one config, which is the draft of
 * a running change if there is one and the stored easing otherwise. Live changes touch that draft
 * alone, and a commit drops it and writes to the keys. A config that can be saved also gets a
 * small form, which adds it to the saved presets.
 */
import { EASING_DEFINITIONS, easingDefinition } from '@quobrix/agent-core/catalogue/easings'
import { type FormEvent, useEffect, useState } from 'react'
import {
  type EasingPreset,
  easingPresetLists,
  isEasingPresetActive,
  resolveEasingPresetConfig,
} from '@/animation/values/easing'
import { translateOr } from '@/base/translate'
import { useStore } from '@/base/use-store'
import type { EasingConfig } from '@/document/records'
import { easingLabel } from '@/locales/catalogue-names'
import { Button, IconButton } from '@/ui/kit/button'
import { ChevronDownIcon, CloseIcon } from '@/ui/kit/icons'
import { CompactInput } from '@/ui/kit/input'
import { Popover, PopoverContent, PopoverTrigger } from '@/ui/kit/popover'
import { Segmented } from '@/ui/kit/segmented'
import { CompactChoice } from '@/ui/kit/select'
import { useTranslate } from '@/ui/kit/use-translate'
import { CurveBox } from './curve-box'
import { completeEasingConfig, defaultEasingConfig, easingPreviewPath } from './easing-config'
import './easing-picker.css'
import { EasingSettings } from './easing-settings'
import type { RowKey } from './key-rows'
import { setSelectedEasing } from './key-timing'
import {
  canBeSaved,
  loadEasingPresets,
  SavedEasingPresetsStore,
  saveNamedEasingPreset,
} from './saved-easing-presets'

const THUMB_PX = 40
const THUMB_ROOM_PX = 9
/**
 * Maps time 0 to 9 px and time 1 to 31 px, since 40 - 2 * 9 leaves 22 px for the unit range. The
 * margin gives curves that run past 0 or 1 some room to be drawn.
 */
const thumbX = (time: number) => THUMB_ROOM_PX + time * (THUMB_PX - 2 * THUMB_ROOM_PX)
/**
 * SVG y grows downwards, so the value is mirrored: 0 lies at 31 px and 1 at 9 px. An overshoot to
 * 1.2 lands at 4.6 px, still inside the tile.
 */
const thumbY = (value: number) => THUMB_PX - thumbX(value)

/** Presets and settings of the way from the selected keys to the next ones. */
export function EasingPicker({ keyframe }: { keyframe: RowKey | null }) {
  const translate = useTranslate()
  const label = translate('timeline.keyframeEditor.easingPresets')
  // Without a key the button is disabled and the content stays empty, so EasingPresetPicker can
  // count on a key that is not null.
  return (
    <Popover>
      <PopoverTrigger asChild>
        <IconButton icon={ChevronDownIcon} label={label} disabled={keyframe === null} />
      </PopoverTrigger>
      <PopoverContent className="quobrix-easing-picker" side="top" align="start" aria-label={label}>
        {keyframe && <EasingPresetPicker keyframe={keyframe} />}
      </PopoverContent>
    </Popover>
  )
}

function EasingPresetPicker({ keyframe }: { keyframe: RowKey }) {
  const translate = useTranslate()
  const { easing, easingConfig } = keyframe
  const stored = completeEasingConfig(easing, easingConfig)
  // The config of a change still in progress, held here and not in the document. Null means that
  // none is running and the stored easing is shown.
  const [live, setLive] = useState<EasingConfig | null>(null)
  // The key's easing picks the tab on mount alone. A later change of the easing leaves the tab
  // where it is; a click on a tab or a saved preset moves it.
  const [tab, setTab] = useState<EasingPreset['type']>(easing === 'spring' ? 'Spring' : 'Easing')
  const saved = useStore(SavedEasingPresetsStore, (state) => state.presets)
  // Void drops the promise, because React would take anything an effect returns for its cleanup
  // function.
  useEffect(() => void loadEasingPresets(), [])
  const builtIn = tab === 'Spring' ? easingPresetLists.spring : easingPresetLists.easing
  const config = live ?? stored
  // Clearing the draft lets the controls follow the stored easing again. Left in place, it would
  // go on hiding whatever the keys hold after this.
  const commit = (next: EasingConfig) => {
    setLive(null)
    setSelectedEasing(next.type, next)
  }
  const choose = (preset: EasingPreset) => {
    const next = resolveEasingPresetConfig(preset)
    setSelectedEasing(next.easing, next.easingConfig)
  }
  // Saved presets are keyed by their id and built-in ones, which have none, by their name. The
  // thumbnail is drawn from the resolved config, the same one that a click applies. Without
  // onDelete, as for built-in presets, the tile gets no delete button.
  const tile = (preset: EasingPreset & { id?: string }, label: string, onDelete?: () => void) => (
    <PresetTile
      key={preset.id ?? preset.name}
      label={label}
      isActive={isEasingPresetActive(preset, easing, easingConfig)}
      path={easingPreviewPath(resolveEasingPresetConfig(preset).easingConfig, thumbX, thumbY)}
      onClick={() => choose(preset)}
      onDelete={onDelete}
    />
  )
  return (
    <>
      <Segmented
        label={translate('timeline.keyframeEditor.easingPresets')}
        value={tab}
        options={(['Easing', 'Spring'] as const).map((value) => [
          value,
          translate(`timeline.keyframeEditor.presetTab.${value}`),
        ])}
        onChange={(next) => setTab(next)}
      />
      <div className="quobrix-easing-tiles">
        {builtIn.map((preset) =>
          tile(preset, translateOr(`timeline.keyframeEditor.easingPreset.${preset.name}`, preset.name)),
        )}
        {saved
          .filter((preset) => preset.type === tab)
          .map((preset) =>
            tile(preset, preset.name, () => SavedEasingPresetsStore.getState().remove(preset.id)),
          )}
      </div>
      <CompactChoice
        aria-label={translate('timeline.keyframeEditor.curve')}
        value={config.type}
        options={EASING_DEFINITIONS.map((definition) => [definition.id, easingLabel(definition.id)])}
        onChange={(id) => commit(defaultEasingConfig(easingDefinition(id)!))}
      />
      <CurveBox config={config} onLiveChange={setLive} onCommit={commit} />
      <EasingSettings config={config} onLiveChange={setLive} onCommit={commit} />
      {canBeSaved(config) && (
        <SavePreset
          onSave={async (name) => {
            // A null answer means that nothing was saved: the tab stays and false tells the form
            // to keep the typed name. After a save the tab turns to the preset's type, as the
            // tiles are filtered by it and the new one might otherwise not show.
            const preset = await saveNamedEasingPreset(name, config)
            if (preset) setTab(preset.type)
            return preset !== null
          }}
        />
      )}
    </>
  )
}

interface PresetTileProps {
  label: string
  isActive: boolean
  path: string
  onClick(): void
  onDelete?: () => void
}

/**
 * The path serves twice, as the drawn curve and as the offset path along which the stylesheet can
 * move the dot. The delete button stands beside the main button, since HTML allows no button
 * within another.
 */
function PresetTile({ label, isActive, path, onClick, onDelete }: PresetTileProps) {
  const translate = useTranslate()
  return (
    <span className="quobrix-easing-tile">
      <button type="button" aria-pressed={isActive} data-tooltip={label} onClick={onClick}>
        <svg width={THUMB_PX} height={THUMB_PX} aria-hidden="true">
          <path d={path} />
          <circle r={3.5} style={{ offsetPath: `path("${path}")` }} />
        </svg>
        <span>{label}</span>
      </button>
      {onDelete && (
        <button
          type="button"
          className="quobrix-easing-delete"
          aria-label={translate('timeline.keyframeEditor.deletePreset', { label })}
          onClick={onDelete}
        >
          <CloseIcon size={10} />
        </button>
      )}
    </span>
  )
}

function SavePreset({ onSave }: { onSave(name: string): Promise<boolean> }) {
  const translate = useTranslate()
  const [name, setName] = useState('')
  const save = async (event: FormEvent) => {
    // Keeps the browser from submitting the form itself, which would load the page anew.
    event.preventDefault()
    // The name is cleared once saving has succeeded, so after a refusal it can be corrected rather
    // than typed again.
    if (await onSave(name)) setName('')
  }
  return (
    <form className="quobrix-easing-save" onSubmit={save}>
      <CompactInput
        value={name}
        placeholder={translate('timeline.keyframeEditor.presetName')}
        aria-label={translate('timeline.keyframeEditor.presetName')}
        onChange={(event) => setName(event.currentTarget.value)}
      />
      <Button type="submit" variant="outline" size="xs">
        {translate('timeline.keyframeEditor.savePreset')}
      </Button>
    </form>
  )
}
