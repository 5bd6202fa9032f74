/*
 * Lists the parameters of a custom shader as rows that edit the shaderValues of the given
 * transitions. The shader is looked up by id in a registry outside React, and the rows follow when
 * the registry reports a change.
 */
import { useSyncExternalStore } from 'react'
import type { Transition } from '@/document/records'
import { getCustomShader, subscribeCustomShaders } from '@/gpu/shaders/custom-shaders'
import { useTranslate } from '@/ui/kit/use-translate'
import { CustomShaderFooter } from '../inspector/shader-status-line'
import type { TransitionLiveEdit } from './live-edit'
import { ParameterRow } from './parameter-row'

interface ShaderParametersProps {
  transitions: readonly Transition[]
  shaderId: string
  edit: TransitionLiveEdit
}

/** The settings of the shader that draws the transitions. */
export function ShaderParameters({ transitions, shaderId, edit }: ShaderParametersProps) {
  const translate = useTranslate()
  // React compares the results of this getter by identity, so the registry has to return the same
  // object until the shader really changes.
  const shader = useSyncExternalStore(subscribeCustomShaders, () => getCustomShader(shaderId))
  // The id on a transition can outlive its shader, so a note takes the place of the rows.
  if (!shader) {
    return <p className="quobrix-inspector-note">{translate('editor.transitionPanel.missingShader')}</p>
  }
  // The footer is tied to one transition, the first, and is left out when that gives no id.
  const transitionId = transitions[0]?.id
  return (
    <>
      {transitionId && <CustomShaderFooter definition={shader} use={{ transitionId }} />}
      {Object.entries(shader.params).map(([key, spec]) => (
        <ParameterRow
          key={key}
          transitions={transitions}
          edit={edit}
          field="shaderValues"
          parameter={{ ...spec, key, standard: spec.default }}
        />
      ))}
    </>
  )
}
