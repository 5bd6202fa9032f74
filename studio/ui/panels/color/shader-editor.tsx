/*
 * Shows the window for the shader being edited and, independently of it, the import dialog, both
 * as ShaderEditorStore asks. ShaderWindow puts every edit into one draft, which its fields and
 * tables share; the draft's report feeds the status pill, the marks in the code and the list of
 * issues. Saving, copying and closing all go through `draft.save()`, so none of them goes ahead
 * with a shader that can't draw.
 */
import { type KeyboardEvent, useRef, useState } from 'react'
import { useStore } from '@/base/use-store'
import { ShadersStore } from '@/document/core/shaders-store'
import type { CustomShaderDefinition } from '@/document/records'
import { shaderFaultText } from '@/locales/catalogue-names'
import { ConfirmDialog } from '@/ui/kit/alert-dialog'
import { Button } from '@/ui/kit/button'
import { CloseIcon } from '@/ui/kit/icons'
import { TextField } from '@/ui/kit/text-field'
import { useTranslate } from '@/ui/kit/use-translate'
import { ImportedShaderBanner } from './shader-banner'
import { ShaderCodeField, type ShaderCodeHandle } from './shader-code-field'
import { ShaderControlTable } from './shader-control-table'
import { useShaderDraft } from './shader-draft'
import './shader-editor.css'
import { type OpenShader, ShaderEditorStore } from './shader-editor-store'
import { ShaderImportDialog } from './shader-import-dialog'
import { ShaderInputTable } from './shader-input-table'
import { ShaderIssuesList } from './shader-issues-list'
import { ShaderPassTable } from './shader-pass-table'
import { ShaderStatusPill } from './shader-status-pill'
import { ShaderTextField } from './shader-text-fields'
import { copyShader, ShaderUseList } from './shader-use-list'

/** Below the viewer, where the shader shows as it is typed. */
export default function ShaderEditor() {
  const edited = useStore(ShaderEditorStore, (state) => state.edited)
  const imported = useStore(ShaderEditorStore, (state) => state.imported)
  const shaders = useStore(ShadersStore, (state) => state.shaders)
  // When the edited shader leaves the project, for instance by an undo, nothing is found and the
  // window goes away.
  const shader = shaders.find(({ id }) => id === edited?.shaderId)
  // The key makes another shader start with a new window and a new draft, instead of inheriting
  // what was typed for the last one.
  return (
    <>
      {edited && shader && <ShaderWindow key={shader.id} stored={shader} use={edited} />}
      {imported && <ShaderImportDialog start={imported} />}
    </>
  )
}

/**
 * Two versions are in play: `stored` is the project's record, used for the banner and the list of
 * uses, and `draft.shader` is what the fields show and change.
 */
function ShaderWindow({ stored, use }: { stored: CustomShaderDefinition; use: OpenShader }) {
  const translate = useTranslate()
  const draft = useShaderDraft(stored)
  const code = useRef<ShaderCodeHandle>(null)
  const [isLeaving, setLeaving] = useState(false)
  const { shader, report, isChanged } = draft
  const { origin, kind } = shader
  const isImported = shader.form === 'module'
  // A library shader is locked here: name, code and tables can't be edited, but it can be copied.
  const isOfLibrary = origin?.library !== undefined
  // An imported module shows the text it was imported from, if that was kept. The field must then
  // be read-only, or an edit would put that text in the place of the converted source.
  const shownCode = (isImported && origin?.originalSource) || shader.source
  const issues = report?.issues ?? []
  // A fault that stands in the list is not told twice. The message is for those that have no entry
  // there, such as a missing GPU.
  const message = issues.some(({ severity }) => severity === 'error') ? undefined : faultOf(report)
  const reveal = (line: number, column: number) => code.current?.reveal(line, column)

  // A null report means the draft is still being tried. Saving is allowed then, because `save`
  // does the trial itself when there is no report yet.
  const canSave = isChanged && (report === null || report.state === 'ready')

  // Unmounting the window puts the stored shaders back into the viewer, so closing without a save
  // drops the draft.
  const close = () => ShaderEditorStore.getState().close()
  // An unchanged draft counts as saved and closes at once; one that can't draw opens the question
  // instead.
  const leave = async () => {
    if (await draft.save()) close()
    else setLeaving(true)
  }
  const copy = async () => {
    // A draft that can't be saved is not copied. Only for a library shader is the copy told the
    // place of use; otherwise it gets an empty target.
    if (await draft.save()) copyShader(stored, isOfLibrary ? use : {})
  }
  const handleKey = (event: KeyboardEvent) => {
    // Key presses bubble up from every field in the window, so the shortcut works wherever the
    // focus is in it. Without preventDefault the browser would offer to save the page.
    if (event.key === 's' && (event.metaKey || event.ctrlKey)) {
      event.preventDefault()
      void draft.save()
    }
  }
  return (
    <div
      className="quobrix-product quobrix-shader-editor"
      role="dialog"
      aria-label={translate('shaderEditor.title', { name: shader.name })}
      onKeyDown={handleKey}
    >
      <header>
        <ShaderTextField
          label={translate('shaderEditor.shaderName')}
          maxLength={64}
          value={shader.name}
          disabled={isOfLibrary}
          onCommit={(name) => {
            // A blank name is passed over and the draft keeps the one it had.
            if (name.trim()) draft.change({ ...shader, name: name.trim() })
            return null
          }}
        />
        <ShaderStatusPill shaderId={stored.id} isCompiling={draft.isCompiling} draft={report} />
        <Button variant="secondary" size="xs" onClick={copy}>
          {translate(isOfLibrary ? 'shaderEditor.library.duplicate' : 'shaderEditor.duplicate')}
        </Button>
        <Button size="xs" disabled={!canSave} onClick={() => void draft.save()}>
          {translate('shaderEditor.save')}
        </Button>
        <Button variant="ghost" size="icon-xs" aria-label={translate('common.close')} onClick={leave}>
          <CloseIcon />
        </Button>
      </header>
      <div className="quobrix-shader-source">
        {origin?.dialect && <ImportedShaderBanner definition={stored} target={use} />}
        <ShaderCodeField
          ref={code}
          label={translate('shaderEditor.code')}
          value={shownCode}
          issues={issues}
          readOnly={isImported || isOfLibrary}
          onChange={(source) => draft.change({ ...shader, source })}
        />
        <ShaderIssuesList issues={issues} message={message} onReveal={reveal} />
      </div>
      <div className="quobrix-shader-tables">
        <fieldset disabled={isOfLibrary}>
          <TextField
            label={translate('shaderEditor.field.description')}
            placeholder={translate('shaderEditor.field.description')}
            rows={2}
            maxLength={500}
            value={shader.description}
            onCommit={(description) => draft.change({ ...shader, description })}
          />
          <ShaderControlTable draft={draft} isFixed={isImported || isOfLibrary} />
          {kind !== 'transition' && <ShaderInputTable draft={draft} isFixed={isImported || isOfLibrary} />}
          {kind !== 'transition' && !isImported && <ShaderPassTable draft={draft} onReveal={reveal} />}
        </fieldset>
        <ShaderUseList shader={stored} />
      </div>
      <ConfirmDialog
        open={isLeaving}
        title={translate('shaderEditor.leave.title')}
        description={translate('shaderEditor.leave.text')}
        action={translate('shaderEditor.leave.discard')}
        refusal={translate('shaderEditor.leave.stay')}
        onConfirm={close}
        onOpenChange={setLeaving}
      />
    </div>
  )
}

function faultOf(report: ReturnType<typeof useShaderDraft>['report']): string | undefined {
  // A message on a shader that is ready is no fault and is left out.
  return report?.message && report.state !== 'ready' ? shaderFaultText(report) : undefined
}
