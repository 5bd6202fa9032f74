/*
 * Edits the style of a group: its fill, stroke, corners, padding and clipping, and the layout that
 * arranges its layers. Commits merge a change into the style of the current render and hand the
 * whole result to styleGroup. Colours and some lengths are also previewed while they are being
 * changed, through a patch of the same style that cancelling takes away. Rows that depend on a
 * layout appear only once one is set.
 */
import type { TextIn } from '@/base/translate'
import type { ContainerLayout, ControllerItem, GroupStyle } from '@/document/records'
import { styleGroup } from '@/editing/structure/layouts'
import { useTranslate } from '@/ui/kit/use-translate'
import { ChoiceRow, SwitchRow } from './choice-rows'
import { cancelPreview, previewPatch } from './property-edits'
import { ColorControlRow } from './property-fields'
import { NumberFieldRow, PropertySection } from './property-rows'
import { SettingGroup } from './setting-group'

/**
 * 'none' is not stored as a direction; choosing it removes the layout.
 */
const DIRECTIONS = ['none', 'row', 'column', 'grid'] as const
const ALIGNMENTS = ['start', 'center', 'end'] as const
const DISTRIBUTIONS = [...ALIGNMENTS, 'space-between'] as const
/**
 * 'hug' stands for a missing sizing: it is shown when none is stored, and choosing it clears the
 * field.
 */
const SIZES = ['hug', 'fixed-width', 'fixed-height', 'fixed'] as const

/** The box around the layers of a group, and how it places them. */
export function GroupSection({ group }: { group: ControllerItem }) {
  const translate = useTranslate()
  const style = group.groupStyle ?? {}
  const { fillColor, strokeColor, strokeWidth = 0, cornerRadii, padding, layout } = style
  const say = (name: TextIn<'editor.inspector.group'>) => translate(`editor.inspector.group.${name}`)
  // The change is spread last, so a field passed as undefined replaces the old value; that is how
  // the switches turn a setting off.
  const write = (change: Partial<GroupStyle>) => styleGroup(group, { ...style, ...change })
  // Later spreads win: in a column layout, a change of align keeps the column. 'row' only fills in
  // when there is no layout yet.
  const place = (change: Partial<ContainerLayout>) =>
    write({ layout: { direction: 'row', ...layout, ...change } })
  const color = (field: 'fillColor' | 'strokeColor', value: string) => (
    <ColorControlRow
      label={translate('editor.inspector.color')}
      color={value}
      onPreview={(next) => previewPatch([group], () => ({ groupStyle: { ...style, [field]: next } }))}
      onCancel={() => cancelPreview([group.id])}
      onCommit={(next) => write({ [field]: next })}
    />
  )
  // With isPlain false nothing is previewed while the number moves, and the value takes effect on
  // commit. Padding and gap are used this way; stroke width and corner radius preview live.
  const length = (label: string, value: number, patchOf: (value: number) => GroupStyle, isPlain = true) => (
    <NumberFieldRow
      label={label}
      value={value}
      min={0}
      unit="px"
      onLiveChange={(next) =>
        isPlain && previewPatch([group], () => ({ groupStyle: { ...style, ...patchOf(next) } }))
      }
      onCommit={(next) => write(patchOf(next))}
      onCancel={() => cancelPreview([group.id])}
    />
  )
  // Corners and padding show their first value but write all four, so 8 becomes [8, 8, 8, 8] and
  // uneven values are evened out by an edit. Turning the stroke on keeps an earlier width and
  // takes 2 if that was 0, since a line without width would not show. Turning it off clears only
  // the colour. The justify row needs a stored sizing, so it is absent while the box hugs its
  // layers.
  return (
    <PropertySection title={say('title')}>
      <SettingGroup
        name={translate('editor.shapeSection.fill')}
        checked={fillColor !== undefined}
        onToggle={(isOn) => write({ fillColor: isOn ? '#202020' : undefined })}
      >
        {fillColor && color('fillColor', fillColor)}
      </SettingGroup>
      <SettingGroup
        name={translate('captionEditor.sections.stroke')}
        checked={strokeColor !== undefined}
        onToggle={(isOn) =>
          write(isOn ? { strokeColor: '#ffffff', strokeWidth: strokeWidth || 2 } : { strokeColor: undefined })
        }
      >
        {strokeColor && color('strokeColor', strokeColor)}
        {length(translate('captionEditor.strokeWeight'), strokeWidth, (value) => ({ strokeWidth: value }))}
      </SettingGroup>
      {length(translate('editor.inspector.cornerRadius'), cornerRadii?.[0] ?? 0, (value) => ({
        cornerRadii: [value, value, value, value],
      }))}
      {length(
        translate('captionEditor.padding'),
        padding?.[0] ?? 0,
        (value) => ({ padding: [value, value, value, value] }),
        false,
      )}
      <SwitchRow
        label={say('clip')}
        checked={style.clipContent === true}
        onChange={(isOn) => write({ clipContent: isOn || undefined })}
      />
      <SwitchRow
        label={say('asOne')}
        checked={style.compositeAsOne === true}
        onChange={(isOn) => write({ compositeAsOne: isOn || undefined })}
      />
      <ChoiceRow
        label={say('layout')}
        value={layout?.direction ?? 'none'}
        options={DIRECTIONS.map((value) => [value, say(value)])}
        onChange={(direction) => (direction === 'none' ? write({ layout: undefined }) : place({ direction }))}
      />
      {layout && (
        <>
          {length(say('gap'), layout.gap ?? 0, (gap) => ({ layout: { ...layout, gap } }), false)}
          {layout.direction === 'grid' && (
            <NumberFieldRow
              label={translate('editor.inspector.arrange.columns')}
              value={layout.columns ?? 2}
              min={1}
              max={12}
              onCommit={(columns) => place({ columns })}
            />
          )}
          <ChoiceRow
            label={say('align')}
            value={layout.align ?? 'start'}
            options={ALIGNMENTS.map((value) => [value, say(value)])}
            onChange={(align) => place({ align })}
          />
          <ChoiceRow
            label={say('sizing')}
            value={layout.sizing ?? 'hug'}
            options={SIZES.map((value) => [value, say(value)])}
            onChange={(sizing) => place({ sizing: sizing === 'hug' ? undefined : sizing })}
          />
          {layout.sizing && (
            <ChoiceRow
              label={say('justify')}
              value={layout.justify ?? 'start'}
              options={DISTRIBUTIONS.map((value) => [value, say(value)])}
              onChange={(justify) => place({ justify })}
            />
          )}
        </>
      )}
    </PropertySection>
  )
}
