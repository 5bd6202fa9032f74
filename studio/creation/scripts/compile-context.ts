import type { Canvas, CustomShaderDefinition } from '@/document/records'
import type { LayerEdges } from '@/executor/records'
import type { LibraryShader } from '@/gpu/records'
import type { TextMeasurer } from '@/text/records'
import type { ScriptAsset } from './script-assets'

export interface CompileContext {
  canvas: Canvas
  /** What anchors and top-level text keep to. */
  safe: LayerEdges
  measurer: TextMeasurer
  durationFrames: number
  newId(): string
  /** Item ids of the project. */
  takenIds: ReadonlySet<string>
  /** The whole id of a layer that was there before, of what reads print. */
  layerIdOf(name: string): string
  /** The layers of a recipe's last run, by node. */
  existingIds: Readonly<Record<string, string>>
  /** The compositions of that run, by precomp. */
  existingCompositionIds: ReadonlyMap<string, string>
  assetOf(assetId: string): ScriptAsset | undefined
  shaderLibrary: readonly LibraryShader[]
  projectShaders: readonly CustomShaderDefinition[]
  /** Of the precomp that is being compiled. */
  precompName?: string
}
