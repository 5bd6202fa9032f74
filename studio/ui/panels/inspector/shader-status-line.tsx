/*
 * Tells below an effect or transition how its custom shader is doing, and offers a way into the
 * shader editor. The footer appears for definitions with a custom entry; its status line reads the
 * shader's report, has it put into words and shows a button if there is a remedy.
 */
import { TriangleAlert } from 'lucide'
import { useSyncExternalStore } from 'react'
import type { GpuEffectDefinition } from '@/document/records'
import type { CompiledShader } from '@/gpu/records'
import {
  liftShaderQuarantine,
  resumeCustomShaders,
  shaderStatus,
  shaderStatusChanges,
  subscribeShaderStatus,
} from '@/gpu/shaders/shader-status'
import { Button } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import './shader-status-line.css'
import { ShaderEditorStore, type ShaderTarget } from '../color/shader-editor-store'
import { shaderStatusText } from './shader-status-text'

const FaultIcon = createIcon(TriangleAlert, 'FaultIcon')

/** Whether the shader draws, and what can be done when it does not. */
function ShaderStatusLine({ shader }: { shader: CompiledShader }) {
  const translate = useTranslate()
  // The snapshot itself is not used: the subscription is there to render again when it changes,
  // and the report is then read afresh below.
  useSyncExternalStore(subscribeShaderStatus, shaderStatusChanges)
  const status = shaderStatusText(shaderStatus(shader), translate)
  if (!status) return null
  const { text, tone, remedy } = status
  // The button is drawn only with a remedy, so the else branch means turnBackOn. Lifting the
  // quarantine concerns this one shader, while resuming takes no argument and concerns custom
  // shaders as a whole.
  const help = () => {
    if (remedy === 'runAnyway') liftShaderQuarantine(shader)
    else resumeCustomShaders()
  }
  return (
    <div className="quobrix-shader-status" data-tone={tone} role="status">
      {tone === 'error' && <FaultIcon size={14} />}
      <span>{text}</span>
      {remedy && (
        <Button variant="secondary" size="xs" onClick={help}>
          {translate(`effects.shader.${remedy}`)}
        </Button>
      )}
    </div>
  )
}

/** Stands below the parameters of an effect or a transition that a custom shader draws. */
export function CustomShaderFooter({
  definition,
  use,
}: {
  definition: GpuEffectDefinition
  /**
   * Says where the shader is in use; it is merged with the shader id when the editor opens.
   */
  use: ShaderTarget
}) {
  const translate = useTranslate()
  const { custom } = definition
  // A definition without a custom entry gets neither status nor edit button. The check stands
  // after the hook, so the hook runs on each render.
  if (!custom) return null
  return (
    <>
      <ShaderStatusLine shader={definition as CompiledShader} />
      <div className="quobrix-shader-edit">
        <Button
          variant="ghost"
          size="xs"
          onClick={() => ShaderEditorStore.getState().open({ shaderId: custom.shaderId, ...use })}
        >
          {translate('shaderEditor.editShader')}
        </Button>
      </div>
    </>
  )
}
