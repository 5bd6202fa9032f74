import { dirname, join } from 'node:path'
import { cacheFolder } from '@/headless/lib/chrome-binary'
import { openCaptureWindow } from '../desktop/toolbelt/capture-window'
import { headlessPages } from '../desktop/toolbelt/headless-pages'
import { headlessToolbelt } from '../desktop/toolbelt/jobs'

/** In the shell of a coding agent the desktop app names the `bin` folder of its own. */
const { QUOBRIX_TOOLBELT: bin } = process.env
const root = bin ? dirname(bin) : join(cacheFolder(), 'toolbelt')
const pages = headlessPages()

export const toolbelt = headlessToolbelt({ root }, (width, height) => openCaptureWindow(pages, width, height))
