/**
 * Spanish texts for account settings, for signing in to the desktop app through the browser and
 * for reporting a problem. autosaveEvery is chosen by count: 1 gives "Cada minuto" without a
 * number, 5 gives "Cada 5 minutos".
 */
const account = {
  label: 'Cuenta',
  settings: 'Ajustes',
  tabs: {
    general: 'General',
    editing: 'Edición',
    agents: 'Agentes',
    privacy: 'Privacidad',
    account: 'Cuenta',
  },
  autosave: 'Guardado automático',
  autosaveDescription: 'Con qué frecuencia se guarda un proyecto abierto mientras trabajas.',
  autosaveOff: 'Desactivado',
  autosaveEvery_one: 'Cada minuto',
  autosaveEvery_other: 'Cada {{count}} minutos',
  showFilmstrips: 'Tiras de fotogramas',
  showFilmstripsDescription: 'Los clips de vídeo muestran sus imágenes en la línea de tiempo.',
  updates: 'Actualizaciones',
  update: {
    check: 'Buscar actualizaciones',
    checking: 'Buscando',
    downloading: 'Descargando',
    installing: 'Guardando y reiniciando',
    move: 'Mover a Aplicaciones',
  },
  signOut: 'Cerrar sesión',
}

/**
 * These texts are read in the browser while the session passes to the desktop app, which is why
 * several send the user back to the app. openTip wraps the app's name in a bold tag pair that has
 * to stay balanced.
 */
const auth = {
  desktop: {
    title: 'Inicia sesión en la app de escritorio',
    description: 'Tu navegador pasa la sesión a Quobrix Studio en este ordenador.',
    continueAs: 'Continuar como {{name}}',
    otherAccount: 'Usar otra cuenta',
    opening: 'Iniciando sesión en la app…',
    doneTitle: 'Has iniciado sesión',
    doneDescription: 'Sigue en la app de escritorio. Puedes cerrar esta pestaña.',
    openTip: '¿No se abrió nada? Permite que tu navegador abra <b>Quobrix Studio</b>.',
    openAgain: 'Abrir la app',
    failed: 'No se pudo iniciar sesión. Inténtalo de nuevo o vuelve a empezar desde la app.',
    invalid: 'Este enlace no es válido. Vuelve a empezar desde la app.',
  },
}

/**
 * The description promises a report without names of files or people, while withMessages offers to
 * add what was written in the conversation.
 */
const privacy = {
  report: {
    title: 'Informar de un problema',
    description:
      'El informe contiene los pasos de la petición fallida, sin nombres de archivos ni de personas.',
    note: '¿Qué salió mal?',
    withMessages: 'Incluir lo escrito en la conversación',
    sent: 'Gracias. El informe se ha enviado.',
    failed: 'No se pudo enviar el informe',
  },
}

export default { account, auth, privacy }
