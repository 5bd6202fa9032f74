/**
 * Labels the German project tabs and the question asked before leaving a project. Within leave,
 * title belongs with confirm, and sequenceTitle with sequenceConfirm; mixing them would ask about
 * a sequence but offer to leave the project. The saved text promises that changes are kept
 * whichever button is chosen.
 */
export default {
  projectTabs: {
    label: 'Offene Projekte',
    home: 'Start',
    newProject: 'Neues Projekt',
    rename: 'Projekt umbenennen',
    closeTab: 'Tab schließen',
    closeOthers: 'Andere Tabs schließen',
    closeRight: 'Tabs rechts davon schließen',
    reopen: 'Geschlossenen Tab wieder öffnen',
    openFailed: 'Dieses Projekt konnte nicht geöffnet werden',
    saveFailed: '„{{name}}“ konnte nicht gespeichert werden',
    leave: {
      title: 'Dieses Projekt jetzt verlassen?',
      sequenceTitle: 'Jetzt die Sequenz wechseln?',
      saved: 'Deine Änderungen werden in jedem Fall gespeichert.',
      stay: 'Hier bleiben',
      confirm: 'Trotzdem verlassen',
      sequenceConfirm: 'Trotzdem wechseln',
      assistant: {
        title: 'Der Assistent arbeitet noch',
        description: 'Beim Verlassen endet seine aktuelle Anfrage. Die Unterhaltung bleibt erhalten.',
      },
    },
  },
}
