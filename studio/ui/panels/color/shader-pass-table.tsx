/*
 * Edits the list of shader passes in the draft. The order matters: the last pass gives the result,
 * and only the ones before it offer a choice of scale. Settings, moves and removals change just
 * the list through setPasses, while adding and renaming use shader-edits, because code and list
 * have to change together there. A name is checked before its rename reaches the draft.
 */
import { errorText } from '@/base/text-error'
import type { ShaderPass } from '@/document/records'
import { checkShaderNames, regionIssue } from '@/document/values/custom-shader'
import { tokenizeShader } from '@/gpu/shaders/shader-guard'
import { Button } from '@/ui/kit/button'
import { CompactChoice } from '@/ui/kit/select'
import { useTranslate } from '@/ui/kit/use-translate'
import { Figure } from './shader-control-table'
import type { ShaderDraft } from './shader-draft'
import { addShaderPass, renameShaderPass } from './shader-edits'
import { moveRow, ShaderTable } from './shader-table'
import { ShaderTextField } from './shader-text-fields'

/**
 * Object.entries puts the whole-number key 1 first and then the others as written, so the menu
 * reads full, half, quarter.
 */
const SCALES = { 1: 'scaleFull', 0.5: 'scaleHalf', 0.25: 'scaleQuarter' } as const
/**
 * Has to match the limit in addShaderPass: with a higher number here, the button would stay
 * enabled but add no pass.
 */
const MAX_PASSES = 4
/**
 * Shown while a pass has no region of its own; a region is stored only once one of the figures is
 * committed.
 */
const USUAL_REGION: [number, number] = [8, 8]

interface ShaderPassTableProps {
  draft: ShaderDraft
  onReveal(line: number, column: number): void
}

/** The functions that run in turn; without any there is only the one that draws the layer. */
export function ShaderPassTable({ draft, onReveal }: ShaderPassTableProps) {
  const translate = useTranslate()
  const { shader } = draft
  // A shader without passes gives an empty table. The first add then brings two rows, the new pass
  // and shade.
  const passes = shader.passes ?? []
  const setPasses = (next: ShaderPass[]) => draft.change({ ...shader, passes: next })
  const rename = (index: number, name: string) => {
    const problem = checkShaderNames(shader, { list: 'passes', index }, name)
    if (!problem) draft.change(renameShaderPass(shader, index, name))
    // problem is null when the name is accepted, and that null goes back to the field.
    return problem && errorText(problem)
  }
  const showCode = ({ name }: ShaderPass) => {
    const { tokens } = tokenizeShader(shader.source)
    // Takes the name only right after fn, so a call further up isn't mistaken for the function.
    // Without a match the click does nothing.
    const found = tokens.find(({ text }, at) => text === name && tokens[at - 1]?.text === 'fn')
    if (found) onReveal(found.line, found.column)
  }
  // The words count from 1, the index from 0.
  const label = (key: 'reorder' | 'remove') => (index: number) =>
    translate(`shaderEditor.passes.${key}`, { index: index + 1 })
  return (
    <ShaderTable
      title={translate('shaderEditor.passes.title')}
      hint={translate('shaderEditor.passes.hint')}
      rows={passes}
      keyOf={(_, index) => String(index)}
      reorder={{ label: label('reorder'), onMove: (from, to) => setPasses(moveRow(passes, from, to)) }}
      remove={{
        label: label('remove'),
        // The only remaining pass can't be removed, so the list doesn't become empty from here.
        canRemove: () => passes.length > 1,
        // Takes the pass out of the list only; its function stays in the source. Removing the last
        // pass makes the one before it the result.
        onRemove: (index) => setPasses(passes.toSpliced(index, 1)),
      }}
      footer={(['fragment', 'compute'] as const).map((kind) => (
        <Button
          key={kind}
          variant="secondary"
          size="xs"
          disabled={passes.length >= MAX_PASSES}
          onClick={() => draft.change(addShaderPass(shader, kind))}
        >
          {translate(`shaderEditor.passes.add.${kind}`)}
        </Button>
      ))}
    >
      {(pass, index) => {
        // Worked out from the position, so a pass moved to the end becomes the result and its
        // scale choice goes away.
        const isResult = index === passes.length - 1
        // Undefined stands for the usual value: full scale is stored that way, and a change of
        // kind clears the region, so a compute pass starts from 8 by 8.
        const set = (fields: Partial<ShaderPass>) => setPasses(passes.with(index, { ...pass, ...fields }))
        const [width, height] = pass.region ?? USUAL_REGION
        const setRegion = (region: [number, number]) => {
          // A refused size is dropped and the draft stays as it was. Each figure sends both
          // numbers: width 16 beside the usual height gives [16, 8].
          if (!regionIssue(region)) set({ region })
        }
        return (
          <>
            <div className="quobrix-shader-row">
              <ShaderTextField
                isCode
                label={translate('shaderEditor.field.name')}
                value={pass.name}
                onCommit={(name) => rename(index, name.trim())}
              />
              <CompactChoice
                aria-label={translate('shaderEditor.passes.kindLabel')}
                value={pass.kind}
                options={[
                  ['fragment', translate('shaderEditor.passes.kind.fragment')],
                  ['compute', translate('shaderEditor.passes.kind.compute')],
                ]}
                onChange={(kind) => set({ kind, region: undefined })}
              />
              {isResult ? (
                <span>{translate('shaderEditor.passes.result')}</span>
              ) : (
                <CompactChoice
                  aria-label={translate('shaderEditor.passes.scaleLabel')}
                  value={String(pass.scale ?? 1)}
                  options={Object.entries(SCALES).map(([scale, key]) => [
                    scale,
                    translate(`shaderEditor.passes.${key}`),
                  ])}
                  onChange={(scale) =>
                    set({ scale: scale === '1' ? undefined : (Number(scale) as ShaderPass['scale']) })
                  }
                />
              )}
            </div>
            <div className="quobrix-shader-row">
              {pass.kind === 'compute' && (
                <>
                  <Figure
                    label={translate('shaderEditor.passes.regionWidth')}
                    value={width}
                    step={1}
                    onCommit={(next) => setRegion([next, height])}
                  />
                  <Figure
                    label={translate('shaderEditor.passes.regionHeight')}
                    value={height}
                    step={1}
                    onCommit={(next) => setRegion([width, next])}
                  />
                </>
              )}
              <Button variant="ghost" size="xs" onClick={() => showCode(pass)}>
                {translate('shaderEditor.passes.showCode')}
              </Button>
            </div>
          </>
        )
      }}
    </ShaderTable>
  )
}
