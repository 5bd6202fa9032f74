import { dirname } from 'node:path'
import { openCaptureWindow } from '../desktop/toolbelt/capture-window'
import { headlessPages } from '../desktop/toolbelt/headless-pages'
import { headlessToolbelt } from '../desktop/toolbelt/jobs'
import { toolbeltFolder } from '../desktop/toolbelt/toolbelt'

/** In the shell of a coding agent the desktop app names the `bin` folder of its own. */
const { QUOBRIX_TOOLBELT: bin } = process.env
const root = bin ? dirname(bin) : toolbeltFolder()
const pages = headlessPages()

export const toolbelt = headlessToolbelt({ root }, (width, height) => openCaptureWindow(pages, width, height))
