/*
 * Shows under which licence an imported shader came in, and offers to import it again. The
 * record's origin supplies the words, the tone and the request. The button hands that request to
 * ShaderEditorStore, and the editor opens the import dialog from there.
 */
import type { ReactNode } from 'react'
import type { CustomShaderDefinition } from '@/document/records'
import { isNonCommercial } from '@/gpu/shaders/import/licence'
import { Button } from '@/ui/kit/button'
import { useTranslate } from '@/ui/kit/use-translate'
import { ShaderEditorStore, type ShaderTarget } from './shader-editor-store'
import './shader-banner.css'

interface StatusBannerProps {
  claim: string
  tone?: 'neutral' | 'info' | 'success' | 'warning' | 'destructive'
  action?: ReactNode
  children: ReactNode
}

/** One claim in bold, what is behind it, and what can be done. */
function StatusBanner({ claim, tone = 'neutral', action, children }: StatusBannerProps) {
  return (
    <div className="quobrix-shader-banner" role="status" data-tone={tone}>
      {tone !== 'neutral' && <i />}
      <p>
        <b>{claim}</b> {children}
      </p>
      {action}
    </div>
  )
}

const SITES = { shadertoy: 'Shadertoy', isf: 'ISF', glsl: 'GLSL' } as const

/** Where the code comes from and under which licence. */
export function ImportedShaderBanner({
  definition,
  target,
}: {
  definition: CustomShaderDefinition
  target: ShaderTarget
}) {
  const translate = useTranslate()
  const { origin = {}, kind, name } = definition
  // A record without a dialect counts as 'glsl', so the lookup in SITES finds a name: 'isf' gives
  // ISF, undefined gives GLSL.
  const { dialect = 'glsl', license, author, url, originalSource } = origin
  // The request repeats what the record knows, so the dialog starts filled in. For a transition
  // the spread adds no `kind` key at all.
  const again = () =>
    ShaderEditorStore.getState().openImport({
      dialect,
      source: originalSource,
      license,
      author,
      url,
      name,
      ...(kind !== 'transition' && { kind }),
      replace: { target, shader: definition },
    })
  // An absent author leaves a falsy entry, which the filter drops before the join, so no stray
  // space is left.
  const words = [
    translate('shaderImport.imported.body', {
      license: license || translate('shaderImport.imported.unknownLicense'),
    }),
    author && translate('shaderImport.byAuthor', { author }),
  ]
  return (
    <StatusBanner
      claim={translate('shaderImport.imported.claim', { site: SITES[dialect] })}
      tone={license && isNonCommercial(license) ? 'warning' : 'neutral'}
      action={
        originalSource && (
          <Button variant="secondary" size="xs" onClick={again}>
            {translate('shaderImport.imported.again')}
          </Button>
        )
      }
    >
      {words.filter(Boolean).join(' ')}
    </StatusBanner>
  )
}
