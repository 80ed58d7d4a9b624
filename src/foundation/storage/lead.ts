import { here } from './here';

/** Whether this tab of the browser writes the diary. Background work needs doing in that one only. */
export function leads(): boolean {
  return here.lead.leads();
}
