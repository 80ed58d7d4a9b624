/** Stores profiles. An account has no row until the user changes something. */
import { runInTransaction, type DatabaseHandle } from '../../database/handle';
import type { MediaStore } from '../../media/media-store';
import type { Jpeg } from '../../media/jpeg';
import { createRandomDigits } from '../../secrets';

export interface Profile {
  account: string;
  nick: string;
  /** When the name was last changed; null if it is still the first one. */
  renamed_at: number | null;
  about: string;
  /** The tickers of the user's favourite coins, as a JSON array. */
  tickers: string;
  badge: string | null;
  glow: string | null;
  /** The random digits at the end of the photo's URL; null if the profile has no photo. */
  photo: string | null;
  hidden: number;
  deposit_show: number;
  deposit_usd: number | null;
  deposit_at: number | null;
  rating: number;
}

export type ProfileChange = Partial<Omit<Profile, 'account' | 'rating'>>;

const EMPTY_PROFILE: Omit<Profile, 'account'> = {
  nick: '',
  renamed_at: null,
  about: '',
  tickers: '[]',
  badge: null,
  glow: null,
  photo: null,
  hidden: 0,
  deposit_show: 0,
  deposit_usd: null,
  deposit_at: null,
  rating: 0,
};

/** Returns so many random digits that nobody can guess the URL of a photo. */
const createPhotoDigits = (): string => createRandomDigits(12) + createRandomDigits(12);

export class ProfileStore {
  constructor(
    private readonly store: DatabaseHandle,
    private readonly files: MediaStore,
  ) {}

  getProfile(account: string): Profile {
    return (
      this.store.sql<Profile>('SELECT * FROM profiles WHERE account = ?').get(account) ?? { ...EMPTY_PROFILE, account }
    );
  }

  /** Finds a profile by name, ignoring upper and lower case. */
  findByNick(nick: string): Profile | undefined {
    return this.store.sql<Profile>('SELECT * FROM profiles WHERE nick_key = ?').get(nick.toLowerCase());
  }

  change(account: string, change: ProfileChange): void {
    const { sql } = this.store;
    runInTransaction(this.store, () => {
      const profile = { ...this.getProfile(account), ...change };
      sql('INSERT OR IGNORE INTO profiles (account) VALUES (?)').run(account);
      sql(
        `UPDATE profiles SET nick = @nick, nick_key = @key, renamed_at = @renamed_at, about = @about, tickers = @tickers,
         badge = @badge, glow = @glow, photo = @photo, hidden = @hidden, deposit_show = @deposit_show,
         deposit_usd = @deposit_usd, deposit_at = @deposit_at WHERE account = @account`,
      ).run({ ...profile, key: profile.nick.toLowerCase() || null });
    });
  }

  setPhoto(account: string, photo: Jpeg | null): void {
    runInTransaction(this.store, () => {
      this.change(account, { photo: photo && createPhotoDigits() });
      for (const { id } of this.files.listByOwner({ profile: account })) this.files.remove(id);
      if (photo) this.files.addPicture({ profile: account }, photo);
    });
  }

  /**
   * Hides the photo and text of a profile, or shows them again. A hidden photo gets a new URL, which only its owner
   * receives, because photos can be loaded without signing in.
   */
  setHidden(account: string, hidden: boolean): void {
    const { photo } = this.getProfile(account);
    this.change(account, { hidden: Number(hidden), ...(hidden && photo && { photo: createPhotoDigits() }) });
  }
}
