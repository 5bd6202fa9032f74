/*
 * Shows a shader's inputs as editable rows and writes each edit back to the draft. Plain fields go
 * through setInputs, which puts a new list into the shader; a new name goes through rename, which
 * checks it, adapts the code and tells the draft both names. With isFixed the rows can still be
 * edited, but the code is left alone and adding, removing and reordering are absent. Rows have
 * their index as key, so a rename doesn't change it.
 */
import { freeName } from '@/base/free-name'
import { errorText } from '@/base/text-error'
import type { ShaderInput } from '@/document/records'
import { checkShaderNames } from '@/document/values/custom-shader'
import { Button } from '@/ui/kit/button'
import { Checkbox } from '@/ui/kit/checkbox'
import { CompactChoice } from '@/ui/kit/select'
import { useTranslate } from '@/ui/kit/use-translate'
import type { ShaderDraft } from './shader-draft'
import { renameShaderReferences } from './shader-edits'
import { moveRow, ShaderTable } from './shader-table'
import { ShaderTextField } from './shader-text-fields'

/**
 * The add button holds this limit by being disabled; add itself doesn't count.
 */
const MAX_INPUTS = 8
/**
 * Each word is both the stored value and the end of a translation key.
 */
const WRAPS = ['clamp', 'repeat', 'mirror'] as const
const FILTERS = ['linear', 'nearest'] as const

/** The other layers that the shader reads. */
export function ShaderInputTable({ draft, isFixed }: { draft: ShaderDraft; isFixed: boolean }) {
  const translate = useTranslate()
  const { shader } = draft
  const { inputs } = shader
  const setInputs = (next: ShaderInput[]) => draft.change({ ...shader, inputs: next })
  // Gives the field a text when the name is refused, and null once it is taken over.
  const rename = (index: number, to: string) => {
    const input = inputs[index]!
    const problem = checkShaderNames(shader, { list: 'inputs', index }, to)
    if (problem) return errorText(problem)
    // For tint to mask, input_tint(uv) in the code becomes input_mask(uv).
    const source = isFixed ? shader.source : renameShaderReferences(shader.source, 'input', input.name, to)
    // Unlike draft.change, this call is told the list, the old name and the new one, which the
    // changed shader alone wouldn't show.
    draft.rename(
      'inputs',
      input.name,
      { ...shader, source, inputs: inputs.with(index, { ...input, name: to }) },
      to,
    )
    return null
  }
  const add = () => {
    // Controls count too, so that a new input doesn't get the name of one: with a control called
    // layer, the first input is layer2.
    const taken = new Set([...shader.controls, ...inputs].map(({ name }) => name))
    const name = freeName('layer', taken)
    setInputs([...inputs, { name, required: false, consume: true, filter: 'linear', wrap: 'clamp' }])
  }
  return (
    <ShaderTable
      title={translate('shaderEditor.inputs.title')}
      hint={isFixed ? undefined : translate('shaderEditor.inputs.hint')}
      empty={translate('shaderEditor.inputs.empty')}
      rows={inputs}
      keyOf={(_, index) => String(index)}
      {...(!isFixed && {
        reorder: {
          // Spreading false adds nothing, so a fixed shader gets none of these three props.
          label: (index) => translate('shaderEditor.reorder', { name: inputs[index]!.name }),
          onMove: (from, to) => setInputs(moveRow(inputs, from, to)),
        },
        remove: {
          label: (index) => translate('shaderEditor.remove', { name: inputs[index]!.name }),
          // toSpliced makes a copy, so the list in the draft isn't changed in place.
          onRemove: (index) => setInputs(inputs.toSpliced(index, 1)),
        },
        footer: (
          <Button variant="secondary" size="xs" disabled={inputs.length >= MAX_INPUTS} onClick={add}>
            {translate('shaderEditor.inputs.add')}
          </Button>
        ),
      })}
    >
      {(input, index) => {
        // Merges into a copy of this row; fields that aren't named keep their values.
        const set = (fields: Partial<ShaderInput>) => setInputs(inputs.with(index, { ...input, ...fields }))
        return (
          <>
            <div className="quobrix-shader-row">
              <ShaderTextField
                isCode
                label={translate('shaderEditor.field.name')}
                value={input.name}
                onCommit={(name) => rename(index, name.trim())}
              />
              <ShaderTextField
                label={translate('shaderEditor.field.label')}
                placeholder={translate('shaderEditor.field.labelPlaceholder')}
                maxLength={64}
                value={input.label ?? ''}
                onCommit={(label) => {
                  // A blank label is stored as undefined, and the field then shows as empty.
                  set({ label: label.trim() || undefined })
                  // Null accepts the value; a label has no check that could refuse it.
                  return null
                }}
              />
            </div>
            <div className="quobrix-shader-row">
              <CompactChoice
                aria-label={translate('shaderEditor.inputs.wrap.label')}
                value={input.wrap}
                options={WRAPS.map((wrap) => [wrap, translate(`shaderEditor.inputs.wrap.${wrap}`)])}
                onChange={(wrap) => set({ wrap })}
              />
              <CompactChoice
                aria-label={translate('shaderEditor.inputs.filter.label')}
                value={input.filter}
                options={FILTERS.map((filter) => [filter, translate(`shaderEditor.inputs.filter.${filter}`)])}
                onChange={(filter) => set({ filter })}
              />
            </div>
            {(['required', 'consume'] as const).map((field) => (
              // biome-ignore lint/a11y/noLabelWithoutControl: the checkbox is the control
              <label key={field} className="quobrix-shader-check">
                <Checkbox
                  checked={input[field]}
                  onCheckedChange={(checked) => set({ [field]: checked === true })}
                />
                {translate(`shaderEditor.inputs.${field}`)}
              </label>
            ))}
          </>
        )
      }}
    </ShaderTable>
  )
}
