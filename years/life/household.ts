/** The devices of one user: a single one, or two with the same account. */
import { Device, type Owned } from '../device/device';
import { OTHER } from '../device/bundle';
import type { Network } from '../device/line';
import type { Life, Visit } from '../person/life';
import type { Accounts } from '../world/accounts';
import { SeededRandom } from './seeded-random';
import type { Clock } from './clock';

const ACCOUNT = /\/v1\/(?:me|sync|auth)\b/;
const EXCHANGERS = /\/v1\/fx\/rate\b/;
const REFUSAL = { status: 500, text: '{"error":"Internal","code":"internal"}' };

/** A change has reached the server and the other device after this time. */
const SYNCED_MS = 30_000;
const HOUR = 3_600_000;

export class Household {
  readonly devices: readonly Device[];
  /** Devices with changes that haven't been uploaded yet. */
  private readonly unsent = new Set<Device>();
  /** Devices that lack changes made on another one. */
  private readonly behind = new Set<Device>();
  /** The device whose requests to the account fail during this visit. */
  private alone: Device | undefined;
  /**
   * Devices whose requests to the account failed since they were opened. The app pauses synchronisation for a while
   * after a failure.
   */
  private readonly refused = new Set<Device>();

  private readonly meet: Life['meet'];
  private readonly roubles: Life['roubles'];

  constructor(
    private readonly clock: Clock,
    { devices, meet, seed, roubles }: Pick<Life, 'devices' | 'meet' | 'seed' | 'roubles'>,
    options: Omit<Owned, 'clock' | 'chance'>,
    /** Called when a device has received an exchanger's quote. */
    onExchangerRate: (device: Device) => void,
  ) {
    this.meet = meet;
    this.roubles = roubles;
    this.devices = Array.from({ length: devices }, (_, i) => {
      const network: Network = async (asked) => {
        if (!ACCOUNT.test(asked.url)) {
          const answer = await options.network(asked);
          if (EXCHANGERS.test(asked.url) && /"sell":\{/.test(answer.text)) onExchangerRate(device);
          return answer;
        }
        const answer = this.alone === device ? REFUSAL : await options.network(asked).catch(() => null);
        if (!answer || answer.status >= 500) this.refused.add(device);
        if (!answer) throw new TypeError('Failed to fetch');
        return answer;
      };
      const home = i > 0 ? OTHER : undefined;
      const device = new Device({ ...options, clock, chance: new SeededRandom(seed + i / 2).next, network, home });
      return device;
    });
  }

  /** Sets up the devices that exist before the first visit, and returns them. */
  async begin(accounts: Accounts | null): Promise<readonly Device[]> {
    const begun = this.meet === 'bare' ? this.devices : this.devices.slice(0, 1);
    for (const device of begun) await this.start(device, this.meet === 'strangers' ? null : accounts);
    return begun;
  }

  /** The first visits are to a single device, as long as the second one isn't connected to the account. */
  early(visit: Visit, place: number): Visit {
    const alone = { later: 1, bare: 0, strangers: 2 }[this.meet] > place;
    return alone ? { ...visit, device: place ? 1 : 0, both: false, offline: false, alone: false } : visit;
  }

  private isStranger(place: number): boolean {
    return this.meet === 'strangers' && place === 1 && this.devices.length > 1;
  }

  /** Starts the second device with a diary of its own, if this is its first visit. Returns whether that was so. */
  async beginStranger(place: number): Promise<boolean> {
    const isStranger = this.isStranger(place);
    if (isStranger && this.devices[1]) await this.start(this.devices[1], null);
    return isStranger;
  }

  /**
   * Connects the devices to one account after a visit, if it is time for that.
   * If both had operations, returns whose diary was kept and which operations are in the recovery copies.
   */
  async meetAfter(place: number, accounts: Accounts | null): Promise<{ left: 0 | 1; aside: string[] } | null> {
    const [one, other] = this.devices;
    if (!accounts || !one || !other) return null;
    if (this.meet === 'later' && place === 0) await this.start(other, accounts);
    if (!this.isStranger(place)) return null;
    await one.look();
    await this.signIn(one, accounts);
    await other.look();
    // Only the user knows whether both diaries are about the same money.
    const isAsked = (await this.signIn(other, accounts)) === 'ask';
    const left = isAsked && new SeededRandom(this.clock.now).is(0.5) ? 1 : 0;
    if (isAsked) await this.insist(() => other.app.keep(left ? 'device' : 'account'));
    await this.clock.pass(SYNCED_MS);
    const aside = await this.clock.during(other.app.idsAside());
    await this.leave(this.devices, false);
    return { left, aside };
  }

  /** Repeats an action each hour until the server accepts it. */
  private async insist(act: () => Promise<void>): Promise<void> {
    while (
      await this.clock.during(act()).then(
        () => false,
        () => true,
      )
    )
      await this.clock.pass(HOUR);
  }

  private async signIn(device: Device, accounts: Accounts): Promise<string> {
    const { answer, key } = await accounts.signIn();
    const outcome = await this.clock.during(device.app.signIn(answer, key)).catch(() => null);
    await this.clock.pass(SYNCED_MS);
    if (outcome) return outcome;
    // The server didn't accept the diary. The app uploads it later without being asked.
    const cloud = (): { rev?: number; conflict?: unknown } => device.app.QZ.cloud?.status() ?? {};
    while (!cloud().rev && !cloud().conflict) await this.clock.pass(HOUR);
    return cloud().conflict ? 'ask' : 'none';
  }

  /** Starts a new device, and signs it in if there is an account. */
  private async start(device: Device, accounts: Accounts | null): Promise<void> {
    await device.look();
    device.app.watchNothing();
    if (this.roubles !== 'exchangers') device.app.countRoublesBy(this.roubles);
    await this.clock.pass(2000);
    if (accounts) await this.signIn(device, accounts);
    device.close();
  }

  /** Opens the devices of a visit. The device that the visit is about comes first. */
  async take({ device: which, both, offline = false, alone, zone, lineAfter = 0 }: Visit): Promise<Device[]> {
    const own = this.devices[which] ?? this.devices[0];
    const taken = this.devices.filter((device) => device === own || both).toSorted((a) => (a === own ? -1 : 1));
    for (const device of taken) {
      if (zone) for (const one of this.devices) one.zone = zone;
      device.connect(!offline && lineAfter === 0);
      this.refused.delete(device);
      this.alone = alone ? device : undefined;
      await device.look();
    }
    await this.clock.pass(lineAfter * 1000);
    for (const device of taken) device.connect(!offline);
    return taken;
  }

  /** The server ends a session that wasn't used for half a year. The user then signs in again. */
  async signInAgain(taken: readonly Device[], accounts: Accounts): Promise<void> {
    for (const device of taken) {
      const { server } = device.app.QZ;
      const isOver = !server?.signedIn() && server?.account().former;
      if (isOver && device.online && device !== this.alone) await this.signIn(device, accounts);
    }
  }

  /**
   * Whether an operation may be edited on this device. The same operation must not be edited on two devices before they
   * synchronise, since the last edit would be unclear.
   */
  mayChange(device: Device): boolean {
    const isApart = !device.online || this.alone === device || this.refused.has(device);
    return [...this.unsent].every((other) => other === device) && !(isApart && this.behind.has(device));
  }

  acted(device: Device): void {
    this.unsent.add(device);
    for (const other of this.devices) if (other !== device) this.behind.add(other);
  }

  /** Waits for the synchronisation. Returns the devices that must have all data now. */
  async settle(taken: readonly Device[]): Promise<Device[]> {
    if (this.devices.length === 1) return [...taken];
    await this.clock.pass(SYNCED_MS);
    for (const device of taken) {
      // This device may have closed days with fewer prices than the other one has.
      if (this.refused.has(device)) this.unsent.add(device);
      else if (device.online) this.unsent.delete(device);
    }
    if (this.unsent.size > 0) return [];
    const together = taken.filter(({ online }) => online);
    for (const device of together) this.behind.delete(device);
    return together;
  }

  async leave(taken: readonly Device[], sleeps: boolean): Promise<void> {
    for (const device of taken) {
      if (sleeps) await device.sleep();
      else device.close();
    }
  }
}
