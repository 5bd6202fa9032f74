import workerUrl from '../../node_modules/mediabunny/dist/bundles/mediabunny.worker.js?url'

/**
 * The container reader joins colour and alpha of transparent films in workers of its own. By itself it would start them
 * from a blob, which the page's policy forbids.
 */
Object.assign(globalThis, { [Symbol.for('mediabunny:workerUrl')]: workerUrl })
