/*
 * Readies a worker that renders frames for an export, then routes its messages. Effects are
 * registered and the ports filled before the listener is added, so a request finds them in place.
 */
import { animationPorts } from '@/animation/ports'
import { canvasAudio } from '@/audio/mixdown/canvas-audio'
import { workerScope } from '@/base/worker-scope'
import { registerBuiltInEffects } from '@/effects/catalogue'
import { requestCachedDevice } from '@/gpu/device'
import { getWorkerGraphicFrame, handleExportRequest } from '@/media/export/export-worker'
import { exportPorts } from '@/media/export/ports'
import { bindWorkerStorage } from '@/storage/workspace/worker-storage'
import { fitTextItemBox } from '@/text/layout/item-text'
import { renderPorts } from '../ports'
import { createCompositionRenderer } from './orchestrator'

registerBuiltInEffects()
// Fills the shared object in place, so modules that have already imported it see the function too.
Object.assign(animationPorts, { fitTextItemBox })
Object.assign(exportPorts, { createCompositionRenderer, canvasAudio })
Object.assign(renderPorts, { getGraphicFrame: getWorkerGraphicFrame })
// Takes a while, and the worker may have been started ahead.
void requestCachedDevice()

workerScope.addEventListener('message', (event) => {
  if (event.data.type === 'initialize-storage') bindWorkerStorage(event)
  else void handleExportRequest(event.data)
})
