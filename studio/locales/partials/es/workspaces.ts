/**
 * Spanish wording for where projects are stored, in the browser or in a folder, together with
 * related permission and trash texts. Moving projects runs from choosing a folder through moving
 * to moved, with someLeft or moveFailed when projects stay in the browser. Plural pairs change the
 * verb as well as the noun: 1 gives "1 proyecto sigue en este navegador", 4 gives "4 proyectos
 * siguen en este navegador". The singular bringAlong_one leaves the number out, since "el
 * proyecto" already says it.
 */
const workspaces = {
  title: 'Dónde se guardan tus proyectos',
  text: 'En una carpeta tuya puedes verlos, copiarlos y hacer copias de seguridad.',
  browser: 'Este navegador',
  browserFacts_one: '{{count}} proyecto. Se elimina si borras los datos del navegador.',
  browserFacts_other: '{{count}} proyectos. Se eliminan si borras los datos del navegador.',
  browserEmpty: 'Ningún proyecto',
  chosen: 'Carpeta, elegida {{time}}',
  isOpen: 'En uso',
  choose: 'Elegir una carpeta…',
  forget: 'Quitar {{name}} de la lista',
  forgetHint: 'Quitar de la lista. La carpeta se queda como está.',
  bringAlong_one: 'Llevar también el proyecto de este navegador',
  bringAlong_other: 'Llevar también los {{count}} proyectos de este navegador',
  bringHere: 'Traer aquí',
  copyHere: 'Copiar proyectos de una carpeta…',
  copyHint:
    'Para los proyectos de Studio en tu navegador: elige allí una carpeta para ellos y luego selecciónala aquí. También se quedan allí.',
  noneInFolder: '«{{name}}» no contiene proyectos de Studio en tu navegador.',
  moving: 'Trasladando tus proyectos',
  moved_one: '{{count}} proyecto está ahora en “{{name}}”',
  moved_other: '{{count}} proyectos están ahora en “{{name}}”',
  someLeft_one: '{{count}} proyecto sigue en este navegador',
  someLeft_other: '{{count}} proyectos siguen en este navegador',
  moveFailed: 'Tus proyectos siguen en este navegador',
  otherVersion: 'La carpeta ya contiene otra versión. Abre las dos y conserva la que necesites.',
  refused: 'Studio no puede usar “{{name}}”. Elige la carpeta de nuevo y permite el acceso, o elige otra.',
  noFolders:
    'Este navegador no puede abrir carpetas, así que tus proyectos se quedan en su propio almacenamiento. En Chrome o Edge pueden estar en una carpeta tuya.',
  accessLost: {
    title: 'Studio ya no puede usar “{{name}}”',
    text: 'Hasta que lo permitas de nuevo, no se puede guardar nada.',
  },
}

/**
 * Used when the browser withholds folder access. The text offers a second route, choosing the
 * folder again, because a browser may stop showing its permission prompt after a refusal.
 */
const auth = {
  workspaceRefusedDescription:
    'Sin tu permiso, “{{name}}” sigue cerrada. Permite el acceso, o elige la carpeta de nuevo si el navegador ya no pregunta.',
  workspaceUseBrowser: 'Usar el almacenamiento de este navegador',
}

/**
 * The 30 days in the trash text are plain wording, so a change to the retention period must be
 * made here too. The backupName suffix is added to the project's own name: "Viaje" becomes "Viaje
 * (antes de la actualización)".
 */
const projects = {
  backupName: '{{name}} (antes de la actualización)',
  trash: {
    title: 'Papelera',
    text: 'Tras 30 días en la papelera, un proyecto se elimina definitivamente.',
    empty: 'La papelera está vacía.',
    deleted: 'Eliminado {{time}}',
    putBack: 'Restaurar',
    deleteForGood: 'Eliminar definitivamente',
    confirm: '¿Eliminar “{{name}}” definitivamente?',
    confirmText: 'También se eliminan sus medios, salvo que otro proyecto los use. No se puede deshacer.',
  },
}

/**
 * Three separate top-level keys leave through one default export, so each set of strings is looked
 * up under its own name.
 */
export default { workspaces, auth, projects }
