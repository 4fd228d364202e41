/** Connections to practice systems. */
export interface IntegrationsStore {}
