/** Somebody's devices: one alone, or two with one account. */
import { Device, type Owned } from '../device/device';
import type { Network } from '../device/line';
import type { Life, Visit } from '../person/life';
import type { Accounts } from '../world/accounts';
import { Chance } from './chance';
import type { Clock } from './clock';

const ACCOUNT = /\/v1\/(?:me|sync|auth)\b/;
const REFUSAL = { status: 500, text: '{"error":"Internal","code":"internal"}' };

/** A change is up after so long, and on the other device. */
const SYNCED_MS = 30_000;

export class Household {
  readonly devices: readonly Device[];
  /** What was done there hasn't left it yet. */
  private readonly unsent = new Set<Device>();
  /** The account refuses this one. */
  private alone: Device | undefined;
  /** Those that it refused since they were taken up: they rest from it for a while. */
  private readonly refused = new Set<Device>();

  constructor(
    private readonly clock: Clock,
    { devices, seed }: Pick<Life, 'devices' | 'seed'>,
    owned: Omit<Owned, 'clock' | 'chance'>,
  ) {
    this.devices = Array.from({ length: devices }, (_, i) => {
      const network: Network = async (asked) => {
        if (!ACCOUNT.test(asked.url)) return owned.network(asked);
        const answer = this.alone === device ? REFUSAL : await owned.network(asked).catch(() => null);
        if (!answer || answer.status >= 500) this.refused.add(device);
        if (!answer) throw new TypeError('Failed to fetch');
        return answer;
      };
      const device = new Device({ ...owned, clock, chance: new Chance(seed + i / 2).next, network });
      return device;
    });
  }

  /** A new device with the account, if there is one. */
  async begin(which: number, accounts: Accounts | null): Promise<void> {
    const device = this.devices[which];
    if (!device) return;
    await device.look();
    device.app.watchNothing();
    await this.clock.pass(2000);
    if (accounts) {
      const { answer, key } = await accounts.signIn();
      await this.clock.during(device.app.signIn(answer, key));
      await this.clock.pass(SYNCED_MS);
    }
    device.close();
  }

  /** Those that are taken up in a visit, the one that it is about first. */
  async take({ device: which, both, offline = false, alone, zone }: Visit): Promise<Device[]> {
    const own = this.devices[which] ?? this.devices[0];
    const taken = this.devices.filter((device) => device === own || both).toSorted((a) => (a === own ? -1 : 1));
    for (const device of taken) {
      if (zone) for (const one of this.devices) one.zone = zone;
      device.connect(!offline);
      this.refused.delete(device);
      this.alone = alone ? device : undefined;
      await device.look();
    }
    return taken;
  }

  /** An entry that waits on one device mustn't be changed on another: nobody could tell which change was the last. */
  mayChange(device: Device): boolean {
    return [...this.unsent].every((other) => other === device);
  }

  acted(device: Device): void {
    this.unsent.add(device);
  }

  /** Answers those of the devices that must know everything by now. */
  async settle(taken: readonly Device[]): Promise<Device[]> {
    if (this.devices.length === 1) return [...taken];
    await this.clock.pass(SYNCED_MS);
    for (const device of taken) {
      // By itself it may have closed days, with less than the other one knows.
      if (this.refused.has(device)) this.unsent.add(device);
      else if (device.online) this.unsent.delete(device);
    }
    return this.unsent.size > 0 ? [] : taken.filter(({ online }) => online);
  }

  async leave(taken: readonly Device[], sleeps: boolean): Promise<void> {
    for (const device of taken) {
      if (sleeps) await device.sleep();
      else device.close();
    }
  }
}
