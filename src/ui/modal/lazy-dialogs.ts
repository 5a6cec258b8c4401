/** The kit's own dialogs. None is part of the start, and some of them use the services that open them. */
export const lazyDialogs = {
  alert: async () => (await import('../alert/alert-modal.component.ts')).AlertModalComponent,
  options: async () => (await import('../alert/alert-options-modal.component.ts')).AlertOptionsModalComponent,
  plainAlert: async () => (await import('../alert/plain-alert.component.ts')).PlainAlertComponent,
  keypad: async () => (await import('../keypad/keypad.component.ts')).KeypadComponent,
  selectable: async () => (await import('../pickers/selectable-modal.component.ts')).SelectableModalComponent,
  dropdown: async () => (await import('../pickers/dropdown.component.ts')).DropdownComponent,
  manager: async () =>
    (await import('../manager/manager-credential.component.ts')).ManagerCredentialComponent,
};
