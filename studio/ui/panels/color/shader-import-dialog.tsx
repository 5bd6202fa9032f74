/*
 * Runs the dialog in which someone pastes shader code, sees whether it translates and draws, and
 * then takes it over. One fields object holds everything typed; useImportCheck turns it into a
 * result after a pause, and the badge, issues, warnings, credit placeholders and confirm button
 * all read that result. Confirming closes the dialog, then either hands the definition to
 * editNewShader or puts it in place of the shader in start.replace.
 */
import { shaderFaultText } from '@/locales/catalogue-names'
import './shader-import-dialog.css'
import './shader-status-pill.css'
import { type ReactNode, useEffect, useId, useRef, useState } from 'react'
import { createLogger } from '@/base/logger'
import type { CustomShaderDefinition, ShaderControl } from '@/document/records'
import type { ShaderDialect, ShaderImportCheck, ShaderImportRequest } from '@/gpu/shaders/import/records'
import { updateShader } from '@/gpu/shaders/shader-commands'
import { Button } from '@/ui/kit/button'
import { Dialog, DialogContent, DialogFooter, DialogHeading } from '@/ui/kit/dialog'
import { Input } from '@/ui/kit/input'
import { Segmented } from '@/ui/kit/segmented'
import { useTranslate } from '@/ui/kit/use-translate'
import { templateCanvas } from '@/ui/shell/editor/add-layer'
import { ShaderCodeField, type ShaderCodeHandle } from './shader-code-field'
import { type OpenShaderImport, ShaderEditorStore } from './shader-editor-store'
import { remapControlOrigins } from './shader-edits'
import { ShaderIssuesList } from './shader-issues-list'
import { editNewShader } from './shader-starters'

interface ShaderImportStatusBadgeProps {
  checking: boolean
  checked: ShaderImportCheck | null
}

const log = createLogger('ShaderImport')

/**
 * Each change restarts this wait: with changes at 0 and 300 ms, one check starts at 800 ms.
 */
const TYPING_PAUSE_MS = 500
const DIALECTS: readonly (readonly [value: ShaderDialect, name: string])[] = [
  ['shadertoy', 'Shadertoy'],
  ['isf', 'ISF'],
  ['glsl', 'GLSL'],
]
const CREDITS = ['name', 'license', 'author', 'url'] as const

/**
 * The two left out are not typed here: canvas is added when the check runs, and description is not
 * sent.
 */
type Fields = Required<Omit<ShaderImportRequest, 'canvas' | 'description'>>

/** Takes pasted code once it is translated and draws. */
export function ShaderImportDialog({ start }: { start: OpenShaderImport }) {
  const translate = useTranslate()
  // start only seeds the fields; a later change of that prop while the dialog stays mounted
  // doesn't reset what was typed.
  const [fields, setFields] = useState<Fields>(() => ({
    dialect: start.dialect ?? 'shadertoy',
    kind: start.kind ?? 'generator',
    source: start.source ?? '',
    name: start.name ?? '',
    license: start.license ?? '',
    author: start.author ?? '',
    url: start.url ?? '',
  }))
  const code = useRef<ShaderCodeHandle>(null)
  // Makes a new object on every change. useImportCheck compares by identity, so with code present
  // even an edited credit asks for a new check and disables the confirm button until the result is
  // back.
  const set = (change: Partial<Fields>) => setFields({ ...fields, ...change })
  const { isChecking, checked } = useImportCheck(fields)
  const { closeImport } = ShaderEditorStore.getState()
  // Undefined while a check is due or running, as the hook gives out no result for older fields;
  // issues and warnings go away during typing.
  const outcome = checked?.outcome
  const warnings = outcome?.ok ? outcome.report.warnings : []
  /** What the code says of itself. */
  const found: Partial<Fields> = outcome?.ok
    ? { ...outcome.definition.origin, name: outcome.definition.name }
    : {}
  // A translation alone isn't enough; the probe has to be ready too.
  const canUse = !isChecking && outcome?.ok === true && checked?.probe?.state === 'ready'
  // Only for code that did translate, since a refusal explains itself through outcome.issues.
  const drawingFault =
    outcome?.ok && checked?.probe?.message && checked.probe.state !== 'ready'
      ? shaderFaultText(checked.probe)
      : undefined

  const use = () => {
    // The button is disabled in this case; the test also narrows outcome so that its definition
    // can be read.
    if (!outcome?.ok) return
    closeImport()
    if (start.replace) replaceShader(start.replace.shader, outcome.definition)
    else editNewShader(outcome.definition)
  }
  return (
    <Dialog open onOpenChange={(open) => !open && closeImport()}>
      <DialogContent className="quobrix-shader-import" aria-describedby={undefined}>
        <DialogHeading title={translate('shaderImport.title')} />
        <div className="quobrix-shader-import-choices">
          <Segmented
            label={translate('shaderImport.dialect')}
            value={fields.dialect}
            options={DIALECTS}
            onChange={(dialect) => set({ dialect })}
          />
          {fields.dialect !== 'isf' && (
            <Segmented
              label={translate('shaderImport.useAs')}
              value={fields.kind}
              options={(['generator', 'effect'] as const).map((kind) => [
                kind,
                translate(`shaderEditor.kinds.${kind}`),
              ])}
              onChange={(kind) => set({ kind })}
            />
          )}
          <ShaderImportStatusBadge checking={isChecking} checked={checked} />
        </div>
        <ShaderCodeField
          ref={code}
          label={translate('shaderImport.source')}
          placeholder={translate('shaderImport.paste')}
          value={fields.source}
          issues={outcome?.issues ?? []}
          onChange={(source) => set({ source })}
        />
        <ShaderIssuesList
          issues={outcome?.issues ?? []}
          message={drawingFault}
          onReveal={(line, column) => code.current?.reveal(line, column)}
        />
        {warnings.map(({ code, message }) => (
          <p key={code} className="quobrix-shader-warning" role="note">
            {shaderFaultText({ code, message })}
          </p>
        ))}
        <div className="quobrix-shader-credits">
          {CREDITS.map((credit) => (
            <Credit key={credit} label={translate(`shaderImport.${credit}`)}>
              {(id) => (
                <Input
                  id={id}
                  type={credit === 'url' ? 'url' : 'text'}
                  maxLength={credit === 'url' ? 500 : credit === 'name' ? 64 : 120}
                  value={fields[credit]}
                  placeholder={found[credit]}
                  onChange={(event) => set({ [credit]: event.currentTarget.value })}
                />
              )}
            </Credit>
          ))}
        </div>
        <DialogFooter>
          <Button variant="secondary" onClick={closeImport}>
            {translate('common.cancel')}
          </Button>
          <Button disabled={!canUse} onClick={use}>
            {translate(start.replace ? 'shaderImport.replace' : 'shaderImport.use')}
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}

/**
 * children is a function so that the id made here reaches both the label and the field it names.
 */
function Credit({ label, children }: { label: string; children(id: string): ReactNode }) {
  const id = useId()
  return (
    <div>
      <label htmlFor={id}>{label}</label>
      {children(id)}
    </div>
  )
}

/** The importer and its translator come with the first paste. */
function useImportCheck(fields: Fields): { isChecking: boolean; checked: ShaderImportCheck | null } {
  // Keeps the fields beside the result, so that a render can tell which input the result belongs
  // to.
  const [state, setState] = useState<{ fields: Fields; checked: ShaderImportCheck | null } | null>(null)
  // Blank source counts as none: no check and no result.
  const isEmpty = fields.source.trim() === ''
  useEffect(() => {
    if (isEmpty) return
    let isStale = false
    const timer = setTimeout(async () => {
      // Stays null if the import or the check throws. The state is set all the same, which ends
      // the checking status without a result.
      let checked: ShaderImportCheck | null = null
      try {
        const { checkShaderImport } = await import('@/gpu/shaders/import/import-shader')
        checked = await checkShaderImport({ ...fields, canvas: templateCanvas({ itemType: 'shape' }) })
      } catch (error) {
        log.error('The shader importer did not run', error)
      }
      // clearTimeout can't stop a check that has begun, so a late result for older fields is
      // dropped here.
      if (!isStale) setState({ fields, checked })
    }, TYPING_PAUSE_MS)
    return () => {
      isStale = true
      clearTimeout(timer)
    }
  }, [fields, isEmpty])
  // Identity, not content: typing a letter and deleting it again still needs a new check.
  const isCurrent = state?.fields === fields
  return { isChecking: !isEmpty && !isCurrent, checked: isCurrent && !isEmpty ? state.checked : null }
}

/** Values and keys follow, and so do the words and limits that the person gave the old controls. */
function replaceShader(current: CustomShaderDefinition, imported: CustomShaderDefinition): void {
  const renamed = remapControlOrigins(current, imported)
  // Turned round for a lookup by new name: speed to pace becomes pace to speed.
  const oldNames = new Map(Object.entries(renamed.controls ?? {}).map(([from, to]) => [to, from]))
  const controls = imported.controls.map((control): ShaderControl => {
    const old = current.controls.find(({ name }) => name === (oldNames.get(control.name) ?? control.name))
    // With the same type the whole old control stays, so a speed with max 10 that is now called
    // pace keeps that max. A select comes from the import instead, with the options found there.
    return old?.type === control.type && control.type !== 'select' ? { ...old, name: control.name } : control
  })
  // The current id wins over the imported one, so this updates the existing shader.
  updateShader({ ...imported, id: current.id, controls }, renamed)
}

/** Whether the pasted code can be used. */
function ShaderImportStatusBadge({ checking, checked }: ShaderImportStatusBadgeProps) {
  const translate = useTranslate()
  // While checking, a finished result is ignored; with neither a check nor a result the pill is
  // left out.
  const status = checking ? 'checking' : checked && importStatus(checked)
  if (!status) return null
  const count = status === 'refused' ? (checked?.outcome.issues.length ?? 0) : 0
  const tones = { checking: 'muted', ready: 'ok', refused: 'error', error: 'error' } as const
  return (
    <span
      className="quobrix-shader-pill"
      role="status"
      data-tone={tones[status]}
      data-shader-import-status={status}
    >
      <i />
      {translate(`shaderImport.status.${status}`, { count })}
    </span>
  )
}

function importStatus({ outcome, probe }: ShaderImportCheck): 'refused' | 'ready' | 'error' {
  // A refusal needs at least one listed issue. Everything else rests on the probe, and none there
  // means error.
  if (!outcome.ok && outcome.issues.length > 0) return 'refused'
  return probe?.state === 'ready' ? 'ready' : 'error'
}
