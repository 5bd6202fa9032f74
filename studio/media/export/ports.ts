import type { GraphicSceneReference } from '@quobrix/agent-core/graphics/stored-scenes'
import { missingPort } from '@/base/missing-port'
import type {
  CanvasAudio,
  ExportComposition,
  ExportRenderer,
  GraphicSession,
  LoudnessTarget,
} from '../records'

interface ExportPorts {
  createCompositionRenderer(
    composition: ExportComposition,
    canvas: OffscreenCanvas,
    context: OffscreenCanvasRenderingContext2D,
    options?: { strictMedia?: boolean },
  ): Promise<ExportRenderer>
  canvasAudio: CanvasAudio
  loudnessTarget(choice: 'social' | 'web'): LoudnessTarget
  openStoredScene(scene: GraphicSceneReference, signal: AbortSignal): Promise<GraphicSession>
  /** Without it exports run on the page. */
  createWorker(): Worker
}

/** What an export needs of folders that come after it: a film never lacks its picture or sound unnoticed. */
export const exportPorts: ExportPorts = {
  createCompositionRenderer: missingPort('createCompositionRenderer'),
  canvasAudio: {
    processAudio: missingPort('canvasAudio'),
    processAudioWindows: missingPort('canvasAudio'),
    getAudioPacketPassthroughPlan: missingPort('canvasAudio'),
    hasCompositionAudio: missingPort('canvasAudio'),
    createPeakMeter: missingPort('canvasAudio'),
  },
  loudnessTarget: missingPort('loudnessTarget'),
  openStoredScene: missingPort('openStoredScene'),
  createWorker: missingPort('createWorker'),
}
