/**
 * Words the panel that downloads, loads and removes the on-device AI models. Spanish uses
 * "Descargar" both for fetching a file and for unloading, so `unload` adds "de la memoria";
 * without it the label would read like `download`. Likewise `remove` deletes and shows a size,
 * while `unload` names a model. The description promises that edited material stays on the device,
 * so it holds only as long as these models run locally.
 */
export default {
  localModels: {
    title: 'IA local',
    downloadingTitle: 'Descargando IA',
    description:
      'Estos modelos describen y encuentran tu material en este dispositivo. Nada de lo que editas sale de él.',
    models: {
      lfm: {
        label: 'Comprensión de vídeo',
        purpose: 'Descripciones de fotogramas de muestra',
      },
      clip: {
        label: 'Búsqueda visual',
        purpose: 'Encuentra material parecido',
      },
      minilm: {
        label: 'Búsqueda de texto',
        purpose: 'Encuentra descripciones parecidas',
      },
    },
    ready: 'Listo',
    checking: 'Comprobando…',
    download: 'Descargar {{size}}',
    remove: 'Eliminar {{size}}',
    stop: 'Detener',
    hide: 'Seguir en segundo plano',
    done: 'Hecho',
    automatic: 'Describir el material nuevo automáticamente',
    loaded: 'Modelos cargados',
    unload: 'Descargar {{name}} de la memoria',
    unloadAll: 'Liberar todos',
    states: {
      loading: 'Cargando',
      downloading: 'Descargando',
      preparing: 'Preparando',
      ready: 'Listo',
      running: 'En marcha',
      error: 'Error',
    },
  },
}
