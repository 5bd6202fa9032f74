/*
 * Builds the inspector section for the 3D look of the open timeline. Two tables, one of choices
 * and one of switchable groups, are turned into rows, so a new setting of either kind is an entry
 * in a table rather than new markup. Values are read through effectiveScene3d, which gets the
 * scene of the open timeline and the settings of the project. Edits go the other way through
 * changeSceneSettings, as a patch that names one field.
 */
import { entriesOf } from '@/base/entries-of'
import { keysIn, type TextIn } from '@/base/translate'
import { useStore } from '@/base/use-store'
import { CompositionsStore } from '@/document/core/compositions-store'
import { CompositionNavigationStore } from '@/document/core/navigation-store'
import { CurrentProjectStore } from '@/document/core/project-store'
import { effectiveScene3d } from '@/scene3d/placement/scene-settings'
import { NumberField } from '@/ui/kit/number-field'
import { useTranslate } from '@/ui/kit/use-translate'
import { ChoiceRow, SwitchRow } from '@/ui/panels/inspector/choice-rows'
import { NumberFieldRow, PropertyRow, PropertySection } from '@/ui/panels/inspector/property-rows'
import { changeSceneSettings, openOwnScene } from './canvas-edits'

/**
 * The first value of a list is also what its row shows while the setting is absent. An unset
 * shadowQuality therefore reads as medium, which is why medium stands before low; reordering a
 * list changes that fallback.
 */
const CHOICES = [
  {
    field: 'toneMapping',
    values: keysIn('editor.canvasPanel.scene3d.toneMapping', ['none', 'aces', 'agx', 'neutral']),
  },
  {
    field: 'defaultLighting',
    values: keysIn('editor.canvasPanel.scene3d.defaultLighting', ['studio', 'none']),
  },
  {
    field: 'shadowQuality',
    values: keysIn('editor.canvasPanel.scene3d.shadowQuality', ['medium', 'low', 'high']),
  },
] as const

const EXPOSURE_LIMITS = { min: -10, max: 10, step: 0.1 }

/**
 * The defaults are used twice: written as a whole when the switch goes on, and shown for a single
 * number that is missing. Each key in limits needs a default, because the field asserts that there
 * is one.
 */
const GROUPS = [
  {
    field: 'bloom',
    defaults: { intensity: 0.5, threshold: 1, radius: 0.5 },
    limits: {
      intensity: { min: 0, max: 3, step: 0.05 },
      threshold: { min: 0, max: 5, step: 0.05 },
      radius: { min: 0, max: 1, step: 0.05 },
    },
  },
  {
    field: 'ambientOcclusion',
    defaults: { intensity: 1, radius: 16 },
    limits: { intensity: { min: 0, max: 3, step: 0.05 }, radius: { min: 1, max: 200, step: 1 } },
  },
] as const

/** How the 3D layers of the open timeline are drawn. */
export function SceneSection() {
  const translate = useTranslate()
  // These two results are dropped on purpose. openOwnScene is a plain call during render, so the
  // subscriptions are what renders the section again after another timeline is opened or a
  // composition changes.
  useStore(CompositionNavigationStore, (state) => state.breadcrumbs)
  useStore(CompositionsStore, (state) => state.compositions)
  const project = useStore(CurrentProjectStore, (state) => state.currentProject?.metadata.scene3d)
  const settings = effectiveScene3d(openOwnScene()?.scene3d, project)
  const say = (name: TextIn<'editor.canvasPanel.scene3d'>) => translate(`editor.canvasPanel.scene3d.${name}`)
  return (
    <PropertySection title={say('title')} defaultOpen={false}>
      <NumberFieldRow
        label={say('exposure')}
        {...EXPOSURE_LIMITS}
        value={settings.exposure ?? 0}
        onCommit={(exposure) => changeSceneSettings({ exposure })}
      />
      {CHOICES.map(({ field, values }) => (
        <ChoiceRow<string>
          key={field}
          label={say(`${field}.title`)}
          value={settings[field] ?? values[0]![0]}
          options={values.map(([value, key]) => [value, translate(key)])}
          onChange={(value) => changeSceneSettings({ [field]: value })}
        />
      ))}
      {GROUPS.map(({ field, ...group }) => (
        <OptionalSettingsGroup
          key={field}
          name={field}
          value={settings[field] ?? null}
          {...group}
          // Null also switches off what the project turns on.
          onChange={(value) => changeSceneSettings({ [field]: value })}
        />
      ))}
    </PropertySection>
  )
}

type Setting = 'intensity' | 'threshold' | 'radius'
type SettingsRecord = Readonly<Partial<Record<Setting, number>>>

interface OptionalSettingsGroupProps {
  name: (typeof GROUPS)[number]['field']
  /**
   * Null means off. A record with no numbers still counts as on, and its fields then show the
   * defaults.
   */
  value: SettingsRecord | null
  defaults: SettingsRecord
  /**
   * Its keys decide which fields appear: ambientOcclusion has no threshold here, so it gets two
   * fields where bloom gets three.
   */
  limits: Readonly<Partial<Record<Setting, { min: number; max: number; step: number }>>>
  /**
   * Hands over the whole record, since the caller writes it as one field. An edit of one number
   * has to carry the others along.
   */
  onChange(value: SettingsRecord | null): void
}

/** Off, or a few numbers. */
function OptionalSettingsGroup({ name, value, defaults, limits, onChange }: OptionalSettingsGroupProps) {
  const translate = useTranslate()
  const title = translate(`editor.canvasPanel.scene3d.${name}.title`)
  return (
    <>
      <SwitchRow
        label={title}
        tooltip={translate(`editor.canvasPanel.scene3d.${name}.hint`)}
        checked={value !== null}
        onChange={(isOn) => onChange(isOn ? defaults : null)}
      />
      {value &&
        entriesOf(limits).map(([entry, range]) => {
          const label = translate(`editor.canvasPanel.scene3d.${entry}`)
          return (
            <PropertyRow key={entry} label={label}>
              <NumberField
                label={`${title}: ${label}`}
                {...range}
                value={value[entry] ?? defaults[entry]!}
                onCommit={(next) => onChange({ ...value, [entry]: next })}
              />
            </PropertyRow>
          )
        })}
    </>
  )
}
