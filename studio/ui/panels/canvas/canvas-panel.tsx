/*
 * Draws the canvas panel for whatever is open in the editor. An open compound clip gets only its
 * own size and background, while the main timeline and sequences show the project's frame, output
 * and motion blur settings. The rows keep no copy of the values: they display what the stores hold
 * and send partial patches to the canvas edits, and the changed store draws them again. Size and
 * background rows serve both cases, which differ only in the change function handed to them.
 */
import type { Size } from '@/base/geometry'
import { useStore } from '@/base/use-store'
import { FRAME_PRESETS } from '@/creation/home/frame-presets'
import { CompositionsStore } from '@/document/core/compositions-store'
import { ItemsStore } from '@/document/core/items-store'
import { CompositionNavigationStore } from '@/document/core/navigation-store'
import { CurrentProjectStore } from '@/document/core/project-store'
import type { Composition, MotionBlurSettings, ProjectMetadata } from '@/document/records'
import { MOTION_BLUR_LIMITS } from '@/document/values/canvas-rules'
import { ColorField } from '@/ui/kit/color-field'
import { NumberField } from '@/ui/kit/number-field'
import { frameRateText } from '@/ui/kit/number-text'
import { useTranslate } from '@/ui/kit/use-translate'
import { ChoiceRow } from '@/ui/panels/inspector/choice-rows'
import '@/ui/panels/inspector/clip-inspector.css'
import { NumberFieldRow, PropertyRow, PropertySection } from '@/ui/panels/inspector/property-rows'
import { FRAME_RATES } from '@/ui/shell/home/frames'
import { PROJECT_CHOICES } from '@/ui/shell/home/project-choices'
import { canChangeFrameRate, changeOpenCanvas, changeProjectSettings } from './canvas-edits'
import './canvas-panel.css'
import { ControlNamesSection } from './control-names'
import { MediaUpkeepSection } from './media-upkeep-section'
import { SceneSection } from './scene-section'

/**
 * Bounds in pixels for typing a width or a height; the canvas edits check the resulting frame once
 * more for the project.
 */
const SIDE_LIMITS = { min: 16, max: 7680 }
/** What the renderer takes where nothing is set. */
const USUAL_MOTION_BLUR = { shutterAngle: 180, samplesPerFrame: 16 }

/** The frame that the film is made in, and how its pictures and its sound are put together. */
export function CanvasPanel() {
  // All hooks run before the early return below, as React needs the same hooks in the same order
  // at every render, with or without a project.
  const translate = useTranslate()
  const metadata = useStore(CurrentProjectStore, (state) => state.currentProject?.metadata)
  const openId = useStore(CompositionNavigationStore, (state) => state.activeCompositionId)
  const open = useStore(CompositionsStore, (state) => state.compositionById.get(openId ?? ''))
  const title = translate('editor.panels.canvas')
  if (!metadata) return null
  return (
    <section className="quobrix-inspector quobrix-canvas-panel" aria-label={title}>
      <header>
        <h2>{title}</h2>
        {open && <span data-tooltip="">{open.name}</span>}
      </header>
      <div className="quobrix-inspector-body">
        {open?.editorKind === 'composite-2d' ? (
          <CompoundCanvas composition={open} />
        ) : (
          <ProjectCanvas metadata={metadata} isMain={openId === null} />
        )}
        {open && <ControlNamesSection composition={open} />}
        <SceneSection />
        <MediaUpkeepSection />
      </div>
    </section>
  )
}

/**
 * The rows call back with a patch alone; which composition it belongs to is looked up from the
 * navigation store at the moment of the change, and that is the one shown here.
 */
function CompoundCanvas({ composition }: { composition: Composition }) {
  const translate = useTranslate()
  return (
    <PropertySection title={translate('projects.form.frame')}>
      <SizeRows size={composition} onChange={changeOpenCanvas} />
      <BackgroundRow color={composition.backgroundColor} allowAlpha onChange={changeOpenCanvas} />
    </PropertySection>
  )
}

/**
 * Inside a sequence the size and the frame rate are locked and a note says so, while background,
 * output and motion blur stay editable because they belong to the whole project. An output choice
 * that was never set shows the first value of its list.
 */
function ProjectCanvas({ metadata, isMain }: { metadata: ProjectMetadata; isMain: boolean }) {
  const translate = useTranslate()
  // The selector ignores the state it is given and looks through every timeline itself;
  // subscribing to the items is what gets it asked again when clips come or go. The hook stands
  // before the && so that it runs at each render, also when this is not the main timeline.
  const hasRateChoice = useStore(ItemsStore, canChangeFrameRate) && isMain
  return (
    <>
      {!isMain && <p className="quobrix-inspector-note">{translate('editor.canvasPanel.mainOnly')}</p>}
      <PropertySection title={translate('projects.form.frame')}>
        <SizeRows size={metadata} disabled={!isMain} onChange={changeProjectSettings} />
        <ChoiceRow
          label={translate('projects.form.fps')}
          tooltip={translate('editor.canvasPanel.rateHint')}
          disabled={!hasRateChoice}
          value={String(metadata.fps)}
          options={FRAME_RATES.map((rate) => [String(rate), frameRateText(rate)])}
          onChange={(rate) => changeProjectSettings({ fps: Number(rate) })}
        />
        <BackgroundRow color={metadata.backgroundColor} onChange={changeProjectSettings} />
      </PropertySection>
      <PropertySection title={translate('editor.canvasPanel.output')}>
        {PROJECT_CHOICES.map(({ field, values }) => (
          <ChoiceRow<string>
            key={field}
            label={translate(`projects.form.${field}`)}
            value={metadata[field] ?? values[0]![0]}
            options={values.map(([value, key]) => [value, translate(key)])}
            onChange={(value) => changeProjectSettings({ [field]: value })}
          />
        ))}
      </PropertySection>
      <MotionBlurSection settings={metadata.motionBlur} />
    </>
  )
}

/**
 * The change carries only the sides that differ: a preset sends both, a number field just its own,
 * and the receiver merges them with the current size.
 */
interface SizeRowsProps {
  size: Size
  disabled?: boolean
  onChange(size: Partial<Size>): void
}

function SizeRows({ size: { width, height }, disabled, onChange }: SizeRowsProps) {
  const translate = useTranslate()
  // Both sides must match in this order, so a preset turned on its side counts as another shape.
  const preset = FRAME_PRESETS.find((frame) => frame.width === width && frame.height === height)
  // The custom entry is listed only while no preset fits the size. It describes the present state
  // and is not something to switch to.
  const ids = [...FRAME_PRESETS.map(({ id }) => id), ...(preset ? [] : (['custom'] as const))]
  // Shared by both number fields. Live changes are ignored on purpose of the resize: layers follow
  // a new size, so only a committed number may reach the document.
  const side = { ...SIDE_LIMITS, disabled, onLiveChange() {}, onCancel() {} }
  return (
    <>
      <ChoiceRow
        label={translate('editor.canvasPanel.shape')}
        disabled={disabled}
        value={preset?.id ?? 'custom'}
        options={ids.map((id) => [id, translate(`projects.frames.${id}`)])}
        onChange={(id) => {
          // Choosing the custom entry finds no preset and therefore changes nothing.
          const frame = FRAME_PRESETS.find((one) => one.id === id)
          if (frame) onChange({ width: frame.width, height: frame.height })
        }}
      />
      <PropertyRow label={translate('editor.inspector.size')}>
        <NumberField
          {...side}
          label={translate('projects.form.width')}
          mark={translate('editor.inspector.widthMark')}
          value={width}
          onCommit={(next) => onChange({ width: Math.round(next) })}
        />
        <NumberField
          {...side}
          label={translate('projects.form.height')}
          mark={translate('editor.inspector.heightMark')}
          value={height}
          onCommit={(next) => onChange({ height: Math.round(next) })}
        />
      </PropertyRow>
    </>
  )
}

/**
 * The colour field gets a hex value in each case: the word transparent becomes black with zero
 * alpha, and a missing colour becomes opaque black. Nothing is written back until a colour is
 * committed, so merely showing the row leaves an unset background unset.
 */
function BackgroundRow(props: {
  color: string | undefined
  /** What lies below shows through. */
  allowAlpha?: boolean
  onChange(patch: { backgroundColor: string }): void
}) {
  const translate = useTranslate()
  const label = translate('projects.form.backgroundColor')
  return (
    <PropertyRow label={label}>
      <ColorField
        label={label}
        color={props.color === 'transparent' ? '#00000000' : (props.color ?? '#000000')}
        allowAlpha={props.allowAlpha}
        onCommit={(backgroundColor) => props.onChange({ backgroundColor })}
      />
    </PropertyRow>
  )
}

/** For the layers that have it switched on. */
function MotionBlurSection({ settings }: { settings: MotionBlurSettings | undefined }) {
  // A change keeps the other stored field and adds its own, rounded to a whole number. With
  // nothing stored, committing 90.4 as the shutter angle saves only a shutter angle of 90, and the
  // samples row goes on showing the usual 16.
  const translate = useTranslate()
  // The literal types kept by "as const" let each field name index both the limits and the
  // settings.
  const rows = [
    {
      field: 'shutterAngle',
      unit: '°',
      label: translate('editor.canvasPanel.shutterAngle'),
    },
    {
      field: 'samplesPerFrame',
      unit: undefined,
      label: translate('editor.canvasPanel.samplesPerFrame'),
    },
  ] as const
  // Starts unfolded only for a project that already has motion blur settings.
  return (
    <PropertySection title={translate('editor.inspector.motionBlur')} defaultOpen={settings !== undefined}>
      {rows.map(({ field, label, unit }) => (
        <NumberFieldRow
          key={field}
          label={label}
          unit={unit}
          min={MOTION_BLUR_LIMITS[field][0]}
          max={MOTION_BLUR_LIMITS[field][1]}
          value={settings?.[field] ?? USUAL_MOTION_BLUR[field]}
          onCommit={(value) =>
            changeProjectSettings({ motionBlur: { ...settings, [field]: Math.round(value) } })
          }
        />
      ))}
    </PropertySection>
  )
}
