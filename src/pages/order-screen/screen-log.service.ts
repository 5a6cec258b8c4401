import { inject, Injectable } from '@angular/core';
import { DatabaseService } from '../../core/database/database.service.ts';

@Injectable({ providedIn: 'root' })
export class ScreenLog {
  private readonly databaseService = inject(DatabaseService);

  /** A rejection without a value is a question that the user has closed, and isn't logged. */
  readonly error = (failure: unknown): undefined => {
    if (failure) this.databaseService.logIt('ERROR', failure, 'ORDERSCREEN');
  };
}
