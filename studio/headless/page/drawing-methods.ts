import { wireStudio } from '@/wire'
import { cleanSpeech } from './clean-speech'
import { compareReference } from './compare-reference'
import { filmstrip } from './filmstrip'
import { dumpLayout } from './layout-dump'
import { layoutReport } from './layout-report'
import { projectSnapshot } from './project-snapshot'
import { renderProject } from './render-project'
import { wireServedMedia } from './served-media'
import { soloRender } from './solo-render'
import { frameImage, grabFrame } from './stills'
import { verifyProject } from './verify-project'

/** The methods that draw or decode, with all of the studio behind them. */
export function openDrawingMethods() {
  wireStudio()
  wireServedMedia()
  return {
    projectSnapshot,
    frameImage,
    soloRender,
    filmstrip,
    layoutReport,
    dumpLayout,
    compareReference,
    verifyProject,
    renderProject,
    cleanSpeech,
    grabFrame,
  }
}
