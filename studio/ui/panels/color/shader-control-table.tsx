/*
 * Edits the list of a shader's controls inside its draft: names, labels, types, defaults and
 * limits. Each edit builds a new list and hands it to the draft, which tries the shader and draws
 * it; nothing here writes to the project. ControlValues picks the fields that suit a control's
 * type and holds back combinations that controlIssue objects to. When `isFixed` is set, adding,
 * removing, reordering and changing the type are off, while names, texts and values stay editable.
 */
import { freeName } from '@/base/free-name'
import { errorText } from '@/base/text-error'
import type { TextIn } from '@/base/translate'
import type { ShaderControl } from '@/document/records'
import { checkShaderNames, controlIssue } from '@/document/values/custom-shader'
import { Button } from '@/ui/kit/button'
import { Checkbox } from '@/ui/kit/checkbox'
import { ColorField } from '@/ui/kit/color-field'
import { NumberField } from '@/ui/kit/number-field'
import { CompactChoice } from '@/ui/kit/select'
import { useTranslate } from '@/ui/kit/use-translate'
import type { ShaderDraft } from './shader-draft'
import { defaultShaderControl, renameShaderReferences } from './shader-edits'
import { moveRow, ShaderTable } from './shader-table'
import { ShaderTextField } from './shader-text-fields'
import './shader-control-table.css'

/**
 * The order here is the order in the type menu, and each entry needs a text under
 * `shaderEditor.controls.types`.
 */
const TYPES = ['number', 'int', 'angle', 'color', 'point', 'checkbox', 'select'] as const
/**
 * Held by the add button alone, which is disabled once the list has 32 rows.
 */
const MAX_CONTROLS = 32

/** The settings that the inspector shows. Imported code reads them by their places, so those stay. */
export function ShaderControlTable({ draft, isFixed }: { draft: ShaderDraft; isFixed: boolean }) {
  const translate = useTranslate()
  const { shader } = draft
  const { controls } = shader
  // The draft tells a change by the identity of the shader object, so the list is copied and never
  // altered in place; a mutated record would not be tried or drawn.
  const setControls = (next: ShaderControl[]) => draft.change({ ...shader, controls: next })
  const setControl = (index: number, control: ShaderControl) => setControls(controls.with(index, control))
  // Gives back the text of the problem and leaves the draft alone, or gives null once the new name
  // is in it.
  const rename = (index: number, to: string) => {
    const control = controls[index]!
    const problem = checkShaderNames(shader, { list: 'controls', index }, to)
    if (problem) return errorText(problem)
    // Source and list change in one step, so the draft is never tried with the new name in only
    // one of them.
    const source = isFixed
      ? shader.source
      : renameShaderReferences(shader.source, 'control', control.name, to)
    const next = controls.with(index, { ...control, name: to })
    // The draft needs the old name to follow a control through several renames. From `amount` to
    // `level` it notes amount: level; from `level` to `gain` it finds `amount` by its present name
    // and notes amount: gain. A plain `change` would lose that link to the stored record.
    draft.rename('controls', control.name, { ...shader, source, controls: next }, to)
    return null
  }
  const add = () => {
    // Controls and inputs share one set of names, so a new control must avoid both.
    const taken = new Set([...controls, ...shader.inputs].map(({ name }) => name))
    setControls([...controls, defaultShaderControl('number', { name: freeName('amount', taken) })])
  }
  return (
    <ShaderTable
      title={translate('shaderEditor.controls.title')}
      hint={isFixed ? undefined : translate('shaderEditor.controls.hint')}
      empty={translate('shaderEditor.controls.empty')}
      rows={controls}
      keyOf={(_, index) => String(index)}
      {...(!isFixed && {
        reorder: {
          label: (index) => translate('shaderEditor.reorder', { name: controls[index]!.name }),
          onMove: (from, to) => setControls(moveRow(controls, from, to)),
        },
        remove: {
          label: (index) => translate('shaderEditor.remove', { name: controls[index]!.name }),
          // Takes the row out of the list only; the source text is not rewritten, unlike in a
          // rename.
          onRemove: (index) => setControls(controls.toSpliced(index, 1)),
        },
        footer: (
          <Button variant="secondary" size="xs" disabled={controls.length >= MAX_CONTROLS} onClick={add}>
            {translate('shaderEditor.controls.add')}
          </Button>
        ),
      })}
    >
      {(control, index) => (
        <>
          <div className="quobrix-shader-row">
            <ShaderTextField
              isCode
              label={translate('shaderEditor.field.name')}
              value={control.name}
              onCommit={(name) => rename(index, name.trim())}
            />
            <ShaderTextField
              label={translate('shaderEditor.field.label')}
              placeholder={translate('shaderEditor.field.labelPlaceholder')}
              maxLength={64}
              value={control.label ?? ''}
              onCommit={(label) => {
                // Outer blanks are cut, and a label of blanks alone is stored as undefined, which
                // the field shows as empty.
                setControl(index, { ...control, label: label.trim() || undefined })
                return null
              }}
            />
            <CompactChoice
              aria-label={translate('shaderEditor.controls.type')}
              value={control.type}
              disabled={isFixed}
              options={TYPES.map((type) => [type, translate(`shaderEditor.controls.types.${type}`)])}
              onChange={(type) =>
                setControl(index, defaultShaderControl(type as ShaderControl['type'], control))
              }
            />
          </div>
          <ControlValues control={control} onChange={(next) => setControl(index, next)} />
          <ShaderTextField
            label={translate('shaderEditor.field.description')}
            placeholder={translate('shaderEditor.field.description')}
            maxLength={500}
            value={control.description ?? ''}
            onCommit={(description) => {
              setControl(index, { ...control, description: description.trim() || undefined })
              return null
            }}
          />
        </>
      )}
    </ShaderTable>
  )
}

interface ControlValuesProps {
  control: ShaderControl
  onChange(control: ShaderControl): void
}

/** Its default and its limits. A value that does not fit the others is not taken. */
function ControlValues({ control, onChange }: ControlValuesProps) {
  const translate = useTranslate()
  // All edits of values pass through here. The fields are laid over the control, and the result is
  // checked as a whole before it goes on, so a refused edit leaves the draft as it was.
  const set = (fields: object) => {
    const next = { ...control, ...fields } as ShaderControl
    if (!controlIssue(next)) onChange(next)
  }
  const number = (
    field: TextIn<'shaderEditor.controls'>,
    value: number,
    commit: (value: number) => void,
    step = 0.01,
  ) => (
    <Figure label={translate(`shaderEditor.controls.${field}`)} value={value} step={step} onCommit={commit} />
  )
  switch (control.type) {
    case 'number':
    case 'int': {
      // Whole numbers step by 1, others by a hundredth of the range: limits of 0 and 2 give 0.02.
      const step = control.type === 'int' ? 1 : (control.max - control.min) / 100
      // Limits that move past the default take it along.
      const setLimits = (min: number, max: number) =>
        set({ min, max, default: Math.min(max, Math.max(min, control.default)) })
      // With limits 0 to 1 and a default of 0.5, a minimum of 0.8 makes the default 0.8 too. All
      // three travel in one `set`, so the check sees the finished combination and not a default
      // left outside its limits.
      return (
        <div className="quobrix-shader-row">
          {number('min', control.min, (min) => setLimits(min, control.max), step)}
          {number('max', control.max, (max) => setLimits(control.min, max), step)}
          {number('default', control.default, (value) => set({ default: value }), step)}
        </div>
      )
    }
    case 'angle':
      return (
        <div className="quobrix-shader-row">
          {number('default', control.default, (value) => set({ default: value }), 1)}
        </div>
      )
    case 'point': {
      // The pair is replaced whole: the edited axis gets the new value and the other keeps the one
      // last rendered.
      const [x, y] = control.default
      return (
        <div className="quobrix-shader-row">
          <Figure label="X" value={x} step={0.01} onCommit={(value) => set({ default: [value, y] })} />
          <Figure label="Y" value={y} step={0.01} onCommit={(value) => set({ default: [x, value] })} />
        </div>
      )
    }
    // Dragging in the picker changes the draft as well; the draft's own typing pause keeps each
    // shade from being compiled.
    case 'color':
      return (
        <ColorField
          allowAlpha
          label={translate('shaderEditor.controls.default')}
          color={control.default}
          onLiveChange={(color) => set({ default: color })}
          onCommit={(color) => set({ default: color })}
        />
      )
    // Anything but a plain true counts as off.
    case 'checkbox':
      return (
        // biome-ignore lint/a11y/noLabelWithoutControl: the checkbox is the control
        <label className="quobrix-shader-check">
          <Checkbox
            checked={control.default}
            onCheckedChange={(checked) => set({ default: checked === true })}
          />
          {translate('shaderEditor.controls.default')}
        </label>
      )
    case 'select':
      return (
        <fieldset className="quobrix-shader-options" aria-label={translate('shaderEditor.field.options')}>
          {control.options.map(({ value, label }, index) => (
            <div key={value}>
              <code>{value}</code>
              <ShaderTextField
                label={translate('shaderEditor.field.optionLabel', { value })}
                maxLength={64}
                value={label}
                onCommit={(text) => {
                  // An option needs something to show, so an emptied label falls back to its
                  // value. The value itself is only displayed, since the code depends on it.
                  set({ options: control.options.with(index, { value, label: text.trim() || value }) })
                  return null
                }}
              />
            </div>
          ))}
        </fieldset>
      )
  }
}

interface FigureProps {
  label: string
  value: number
  step: number
  onCommit(value: number): void
}

/**
 * Typing and committing share one callback, so the draft follows the figure while it is still
 * being typed.
 */
export function Figure({ label, value, step, onCommit }: FigureProps) {
  return (
    <NumberField
      label={label}
      mark={label}
      value={value}
      step={step}
      liveTyping
      onLiveChange={onCommit}
      onCommit={onCommit}
      onCancel={() => onCommit(value)}
    />
  )
}
