/**
 * Spanish wording for app-wide failures, storage trouble and progress of saving a copy. Under
 * routeError, the keys starting with cause explain why a page could not load and what the user can
 * do, while the title and description pairs separate a general failure, an unknown project and an
 * unknown page. The errorBoundary texts go from the whole app, to one feature, to one component,
 * so the message claims no more than what broke. The not-found texts also reassure users that
 * their other work remains, which a rewording should keep. Both {{name}} and {{folder}} sit inside
 * quotation marks already, so the values are passed bare.
 */
export default {
  app: {
    notices: 'Avisos',
    routeError: {
      causeDamaged:
        'Un archivo de este proyecto está dañado y no se puede leer. Recupéralo de una copia de seguridad o mueve el proyecto a la papelera.',
      title: 'Algo salió mal',
      description: 'Quobrix Studio no pudo terminar de cargar esta página.',
      projectNotFoundTitle: 'No se encuentra este proyecto',
      projectNotFoundDescription:
        'Es posible que se haya movido o eliminado, o que el enlace sea antiguo. Los demás proyectos de tu espacio de trabajo siguen ahí.',
      pageNotFoundTitle: 'Esta página no existe',
      pageNotFoundDescription:
        'Puede que la dirección esté mal escrita o que el enlace sea antiguo. Tus proyectos siguen ahí.',
      backToProjects: 'Volver a los proyectos',
      supportHint: 'Si necesitas ayuda, copia los detalles del error y envíalos a los desarrolladores.',
      copyDetails: 'Copiar detalles del error',
      detailsCopied: 'Se copiaron los detalles del error',
      copyFailed: 'No se pudieron copiar los detalles del error',
      causePermission:
        'Quobrix Studio perdió el permiso para usar la carpeta del espacio de trabajo. Vuelve a conectarla o elige otra.',
      causeMissing:
        'No se encuentra la carpeta del espacio de trabajo. Es posible que se haya movido, renombrado o eliminado.',
      causeUnsupported:
        'La carpeta del espacio de trabajo está en una unidad que no admite todo lo que necesita Quobrix Studio, como suele ocurrir con las carpetas de red o sincronizadas con la nube. Normalmente se soluciona con una carpeta en un disco local.',
    },
    errorBoundary: {
      appError: 'Quobrix Studio tuvo un problema',
      featureError: 'Algo salió mal aquí',
      componentError: 'No se pudo mostrar esta parte',
      unexpectedError: 'Se produjo un error inesperado.',
      tryAgain: 'Reintentar',
      reloadPage: 'Recargar la página',
    },
    projectSaveFailed: 'No se pudo guardar el proyecto',
    storageFull:
      'No queda espacio. Libera espacio en el disco o elimina archivos multimedia que ningún proyecto necesite.',
    copyRunning: 'Copiando “{{name}}”…',
    copyDone: '“{{name}}” se guardó en la carpeta “{{folder}}”',
    copyFailed: 'No se pudo guardar la copia',
  },
}
